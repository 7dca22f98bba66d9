import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { cutMiddle } from '../tools/results';
import type { ToolContent, ToolResult } from '../tools/types';

/** The limit for all texts of a result together. */
const FIRST_CHARS = 10_000;
const LAST_CHARS = 40_000;

type Block = CallToolResult['content'][number];

/** Converts a server's answer into a result for the model. */
export function toolResult({ content, structuredContent, isError }: CallToolResult): ToolResult {
  const texts: string[] = [];
  const images: ToolContent[] = [];
  for (const block of content) {
    if (block.type === 'image') {
      const data = Buffer.from(block.data, 'base64');
      images.push({ type: 'image', name: `image-${images.length + 1}`, mimeType: block.mimeType, data });
    } else texts.push(inWords(block));
  }
  if (!content.length) texts.push(structuredContent ? JSON.stringify(structuredContent) : '(no output)');
  const text = cutMiddle(texts.join('\n'), FIRST_CHARS, LAST_CHARS);
  return {
    content: [...(text ? [{ type: 'text' as const, text }] : []), ...images],
    ...(isError && { isError: true }),
  };
}

function inWords(block: Exclude<Block, { type: 'image' }>): string {
  switch (block.type) {
    case 'text':
      return block.text;
    case 'resource':
      if ('text' in block.resource) return `${block.resource.uri}\n${block.resource.text}`;
      return `[${block.resource.uri}: ${block.resource.mimeType ?? 'binary data'}]`;
    case 'resource_link':
      return `[${block.name}: ${block.uri}]`;
    default:
      return `[${block.type}, which cannot be shown]`;
  }
}
