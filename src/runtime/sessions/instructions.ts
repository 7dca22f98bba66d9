import { LOCAL_TIME_CONTEXT_MARKER, SYSTEM_INSTRUCTIONS_MARKER } from '@shared/runtime';
import { type StoredMessage, textOf } from './message';

/**
 * Returns the latest system instructions from the user's messages. The workbench only sends them after a change, so
 * they stay valid for later messages.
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
