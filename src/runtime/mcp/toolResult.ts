import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { cutMiddle } from '../tools/results';
import type { ToolContent, ToolResult } from '../tools/types';

const FIRST_CHARS = 10_000;
const LAST_CHARS = 40_000;

/** What a server answered, in the blocks that a model can be given. */
export function toolResult({ content, structuredContent, isError }: CallToolResult): ToolResult {
  const blocks = content.map(blockOf);
  if (!blocks.length) {
    const text = structuredContent ? JSON.stringify(structuredContent) : '(no output)';
    blocks.push({ type: 'text', text: cutMiddle(text, FIRST_CHARS, LAST_CHARS) });
  }
  return { content: blocks, ...(isError && { isError: true }) };
}

function blockOf(block: CallToolResult['content'][number], index: number): ToolContent {
  const text = (words: string): ToolContent => ({ type: 'text', text: cutMiddle(words, FIRST_CHARS, LAST_CHARS) });
  switch (block.type) {
    case 'text':
      return text(block.text);
    case 'image':
      return {
        type: 'image',
        name: `image-${index + 1}`,
        mimeType: block.mimeType,
        data: Buffer.from(block.data, 'base64'),
      };
    case 'resource':
      if ('text' in block.resource) return text(`${block.resource.uri}\n${block.resource.text}`);
      return text(`[${block.resource.uri}: ${block.resource.mimeType ?? 'binary data'}]`);
    case 'resource_link':
      return text(`[${block.name}: ${block.uri}]`);
    default:
      return text(`[${block.type}, which cannot be shown]`);
  }
}
