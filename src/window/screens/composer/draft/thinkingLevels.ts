/*
 * Remembers thinking levels as one JSON list in the page storage, with the latest written session
 * first. Each call reads the list anew, and unreadable content counts as an empty list.
 */
import { ModelThinkingLevel } from '@shared/providers';
import { pageStorage } from '@window/services/pageStorage';

const STORAGE_KEY = 'crubel-thinking-levels';
const SESSIONS_KEPT = 200;

type Entry = [sessionId: string, level: ModelThinkingLevel];

const LEVELS: unknown[] = Object.values(ModelThinkingLevel);

/** Last thinking level of each session, kept here because the main process does not store it. */
export const recallThinkingLevel = (sessionId: string): ModelThinkingLevel | undefined =>
  readEntries().find(([id]) => id === sessionId)?.[1];

export function rememberThinkingLevel(sessionId: string, level: ModelThinkingLevel): void {
  // Removing the old entry first keeps a session from appearing twice. With 200 others stored, a
  // new session makes 201 entries, and the last one, written longest ago, is cut off.
  const others = readEntries().filter(([id]) => id !== sessionId);
  pageStorage.write(STORAGE_KEY, JSON.stringify([[sessionId, level], ...others].slice(0, SESSIONS_KEPT)));
}

function readEntries(): Entry[] {
  try {
    const entries: unknown = JSON.parse(pageStorage.read(STORAGE_KEY) ?? '[]');
    return Array.isArray(entries) ? entries.filter(entry => LEVELS.includes(entry?.[1])) : [];
  } catch {
    return [];
  }
}
