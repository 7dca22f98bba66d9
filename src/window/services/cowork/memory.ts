import type { IpcFailure } from '@shared/bridge/result';
import type { CoworkMemoryEntry, CoworkUserMemoryStats } from '@shared/cowork/records';
import { coworkBridge } from './bridge';

/**
 * What the default agent remembers about the user. A refused request throws its reason, so that nobody takes it for a
 * success; without the request the answer is empty.
 */
export async function listMemoryEntries(options?: { query?: string }): Promise<CoworkMemoryEntry[]> {
  return accepted(await coworkBridge().listMemoryEntries?.(options))?.entries ?? [];
}

/** Returns the existing entry if there is one with the same text. */
export async function createMemoryEntry(options: { text: string }): Promise<CoworkMemoryEntry | null> {
  return accepted(await coworkBridge().createMemoryEntry?.(options))?.entry ?? null;
}

export async function updateMemoryEntry(options: { id: string; text: string }): Promise<CoworkMemoryEntry | null> {
  return accepted(await coworkBridge().updateMemoryEntry?.(options))?.entry ?? null;
}

export async function deleteMemoryEntry(options: { id: string }): Promise<void> {
  accepted(await coworkBridge().deleteMemoryEntry?.(options));
}

export async function getMemoryStats(): Promise<CoworkUserMemoryStats | null> {
  const answer = await coworkBridge().getMemoryStats?.();
  return answer?.success ? answer.stats : null;
}

export async function readMemoryFileRaw(): Promise<string | null> {
  const answer = accepted(await coworkBridge().readMemoryFileRaw?.());
  return answer ? (answer.content ?? '') : null;
}

export async function writeMemoryFileRaw(content: string): Promise<{ success: boolean; error?: string }> {
  const { writeMemoryFileRaw: write } = coworkBridge();
  if (!write) return { success: false, error: 'Memory raw API unavailable' };
  return (await write({ content })) ?? { success: false };
}

/** Reads one of the files that an agent reads before each task. Returns an empty text for one that cannot be read. */
export async function readBootstrapFile(fileName: string, options?: { agentId?: string }): Promise<string> {
  const { readBootstrapFile: read } = coworkBridge();
  if (!read) return '';
  const answer = await read(fileName, options);
  if (answer?.success) return answer.content ?? '';
  console.warn(`[CoworkService] readBootstrapFile: failed to read ${fileName}`, answer?.error);
  return '';
}

/** Returns whether the file was written. */
export async function writeBootstrapFile(
  fileName: string,
  content: string,
  options?: { agentId?: string },
): Promise<boolean> {
  return (await coworkBridge().writeBootstrapFile?.(fileName, content, options))?.success ?? false;
}

function accepted<Answer extends { success: true }>(answer: Answer | IpcFailure | undefined): Answer | undefined {
  if (answer?.success === false) throw new Error(answer.error);
  return answer;
}
