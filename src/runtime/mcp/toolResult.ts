import { type ContentBlock, ContentBlockSchema, type Result } from '@modelcontextprotocol/sdk/types.js';
import { cutMiddle } from '../tools/results';
import type { ToolContent, ToolResult } from '../tools/types';

/** The limit for all texts of a result together. */
const FIRST_CHARS = 10_000;
const LAST_CHARS = 40_000;

/**
 * Converts a server's answer into a result for the model. Not every server keeps to the protocol, so a part that is in
 * no known form is shown as it came.
 */
export function toolResult({ content = [], structuredContent, isError, _meta, ...others }: Result): ToolResult {
  const texts: string[] = [];
  const images: ToolContent[] = [];
  const parts = [content].flat();
  for (const part of parts) {
    const block = ContentBlockSchema.safeParse(part).data;
    if (block?.type === 'image') {
      const data = Buffer.from(block.data, 'base64');
      images.push({ type: 'image', name: `image-${images.length + 1}`, mimeType: block.mimeType, data });
    } else texts.push(block ? inWords(block) : asItCame(part));
  }
  const rest = structuredContent ?? (Object.keys(others).length > 0 && others);
  if (!parts.length) texts.push(rest ? JSON.stringify(rest) : '(no output)');
  const text = cutMiddle(texts.join('\n'), FIRST_CHARS, LAST_CHARS);
  return {
    content: [...(text ? [{ type: 'text' as const, text }] : []), ...images],
    ...(isError === true && { isError: true }),
  };
}

const asItCame = (part: unknown) => (typeof part === 'string' ? part : JSON.stringify(part));

function inWords(block: Exclude<ContentBlock, { type: 'image' }>): string {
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
