import { LOCAL_TIME_CONTEXT_MARKER, SYSTEM_INSTRUCTIONS_MARKER } from '@shared/runtime';
import { type StoredMessage, textOf } from './message';

/**
 * The newest block of system instructions that user messages carried. The workbench sends it only when it changed,
 * so it must outlive the message it came with.
 */
export function newestInstructions(messages: readonly StoredMessage[]): string | undefined {
  for (const message of messages.toReversed()) {
    if (message.role !== 'user') continue;
    const text = textOf(message);
    const start = text.lastIndexOf(SYSTEM_INSTRUCTIONS_MARKER);
    if (start < 0) continue;
    const end = text.indexOf(LOCAL_TIME_CONTEXT_MARKER, start);
    return text.slice(start, end < 0 ? undefined : end).trim();
  }
  return undefined;
}
