/*
 * Reads visible text and thoughts from a stream payload of unknown form by giving one shape to
 * both walkers of `messageChunks`. Texts are joined by a line break and thoughts by an empty line;
 * if nothing is found, the results are empty strings.
 */
import { type MessageShape, textChunks, thinkingChunks } from './messageChunks';

/** The stream contains answers in various formats. */
const STREAM_SHAPE: MessageShape = {
  texts: ['text', 'output_text'],
  containers: ['content', 'parts', 'candidates', 'response'],
};

export function extractOpenClawAssistantStreamText(payload: unknown): string {
  return textChunks(payload, STREAM_SHAPE).join('\n');
}

export function extractOpenClawAssistantStreamParts(payload: unknown): { text: string; thinking: string } {
  return {
    text: extractOpenClawAssistantStreamText(payload),
    thinking: thinkingChunks(payload, STREAM_SHAPE).join('\n\n'),
  };
}
