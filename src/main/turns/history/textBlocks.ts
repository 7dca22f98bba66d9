import { isRecord } from '@shared/json';

export interface TextBlocksAndSignals {
  /** Trimmed; empty blocks are left out. */
  textBlocks: string[];
  thinkingText: string;
  /** True if the message also has other blocks, such as tool calls. */
  sawNonTextContentBlocks: boolean;
}

export function extractTextBlocksAndSignals(message: unknown): TextBlocksAndSignals {
  const content = isRecord(message) ? message.content : undefined;
  if (typeof content === 'string') return summarize([content], [], false);
  if (!Array.isArray(content)) return summarize([], [], false);

  const texts: string[] = [];
  const thoughts: string[] = [];
  let sawOthers = false;
  for (const block of content.filter(isRecord)) {
    if (block.type === 'text' && typeof block.text === 'string') texts.push(block.text);
    else if (block.type === 'thinking' && typeof block.thinking === 'string') thoughts.push(block.thinking);
    else if (typeof block.type === 'string') sawOthers = true;
  }
  return summarize(texts, thoughts, sawOthers);
}

/** Returns whether the final message equals the streamed one without some of its first or last blocks. */
export function isDroppedBoundaryTextBlockSubset(streamed: string[], final: string[]): boolean {
  if (final.length === 0 || final.length >= streamed.length) return false;
  const dropped = streamed.length - final.length;
  return (
    final.every((block, index) => block === streamed[index]) ||
    final.every((block, index) => block === streamed[index + dropped])
  );
}

function summarize(texts: string[], thoughts: string[], sawNonTextContentBlocks: boolean): TextBlocksAndSignals {
  const filled = (blocks: string[]) => blocks.map(block => block.trim()).filter(Boolean);
  return { textBlocks: filled(texts), thinkingText: filled(thoughts).join('\n\n'), sawNonTextContentBlocks };
}
