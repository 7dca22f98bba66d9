import { recordOf } from '@shared/json';
import { type Fields, toText } from './fields';

export const googleSignature = (signature: string) => ({ google: { thought_signature: signature } });

/**
 * Returns what a provider adds to a tool call and wants back with it, such as Gemini's signature. Undefined if there is
 * nothing.
 */
export function normalizeToolCallExtraContent(toolCall: Fields): unknown {
  if (toolCall.extra_content !== undefined) return toolCall.extra_content;
  const call = recordOf(toolCall.function);
  if (call.extra_content !== undefined) return call.extra_content;
  const signature = toText(call.thought_signature);
  return signature ? googleSignature(signature) : undefined;
}

/** The field for a record that carries it. */
export const withExtraContent = (extraContent: unknown) =>
  extraContent === undefined ? {} : { extra_content: extraContent };
