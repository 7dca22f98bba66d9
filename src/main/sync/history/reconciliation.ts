import path from 'node:path';
import { shouldSuppressHeartbeatText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { GatewayHistoryEntry } from './gatewayHistory';

/** Finds where a stored conversation differs from the runtime's record of it, which is authoritative. */

/** A message of the user or the agent, in the form in which both sides can be compared. */
export interface ConversationEntry {
  role: 'user' | 'assistant';
  text: string;
  timestamp?: number;
  metadata?: CoworkMessageMetadata;
}

/** From here on, the ends of both conversations belong together. */
export interface TailAlignment {
  localIdx: number;
  authIdx: number;
}

export interface ReconciliationTailState {
  authoritativeTail: ConversationEntry[];
  localTail: ConversationEntry[];
  isInSync: boolean;
}

const UNIT = '\u001f';
const RECORD = '\u001e';

/** Identifies a set of attachments, whatever their order and the notation of their paths. */
export function getLocalMediaAttachmentsKey(metadata: unknown): string {
  const attachments = isRecord(metadata) ? metadata.localMediaAttachments : undefined;
  return (Array.isArray(attachments) ? attachments : [])
    .filter(isRecord)
    .map(({ localPath, mimeType }) => [trimmedText(localPath).replaceAll('\\', '/'), trimmedText(mimeType)])
    .filter(([localPath]) => localPath)
    .map(parts => parts.join(RECORD).toLowerCase())
    .sort()
    .join(UNIT);
}

export function buildGatewayMediaMetadata({
  mediaAttachments = [],
}: GatewayHistoryEntry): Pick<CoworkMessageMetadata, 'localMediaAttachments'> | undefined {
  const localMediaAttachments = mediaAttachments
    .map(({ localPath, mimeType }) => ({ localPath: localPath.trim(), mimeType: mimeType?.trim() }))
    .filter(({ localPath }) => localPath)
    .map(({ localPath, mimeType }) => ({ localPath, ...(mimeType && { mimeType }), name: path.basename(localPath) }));
  return localMediaAttachments.length > 0 ? { localMediaAttachments } : undefined;
}

export const isSameHistoryEntry = (a: ConversationEntry, b: ConversationEntry) =>
  a.role === b.role && a.text === b.text;

export const isSameReconciledEntry = (a: ConversationEntry, b: ConversationEntry) =>
  isSameHistoryEntry(a, b) && getLocalMediaAttachmentsKey(a.metadata) === getLocalMediaAttachmentsKey(b.metadata);

const isTime = (time?: number): time is number => time !== undefined && Number.isFinite(time) && time > 0;

/** Gives entries without a time that of the same local one. Each local time is used once. */
export function applyLocalTimestampsToEntries(
  authoritative: ConversationEntry[],
  local: ConversationEntry[],
): ConversationEntry[] {
  const times = new Map<string, number[]>();
  const keyOf = ({ role, text }: ConversationEntry) => role + UNIT + text;
  for (const entry of local) {
    if (isTime(entry.timestamp)) times.set(keyOf(entry), [...(times.get(keyOf(entry)) ?? []), entry.timestamp]);
  }
  return authoritative.map(entry => {
    const timestamp = isTime(entry.timestamp) ? undefined : times.get(keyOf(entry))?.shift();
    return timestamp === undefined ? entry : { ...entry, timestamp };
  });
}

/**
 * Finds where the runtime's history overlaps the end of the stored conversation. The history is bounded and may begin in
 * the middle of a turn. Returns undefined if they have nothing in common.
 */
export function findTailAlignment(
  local: ConversationEntry[],
  authoritative: ConversationEntry[],
): TailAlignment | undefined {
  if (authoritative.length === 0) return undefined;
  const overlap = longestOverlap(local, authoritative, isSameHistoryEntry);
  if (overlap > 0 || local.length === 0) return { localIdx: local.length - overlap, authIdx: 0 };

  const localUsers = indexesOfUser(local);
  const authUsers = indexesOfUser(authoritative);
  if (localUsers.length === 0 || authUsers.length === 0) return { localIdx: 0, authIdx: 0 };
  const anchors = longestOverlap(localUsers, authUsers, (a, b) => local[a]!.text === authoritative[b]!.text);
  if (anchors === 0) return undefined;
  const localIdx = localUsers.at(-anchors)!;
  const authIdx = authUsers[0]!;
  // What stands before the first question is either there, or takes the place of as many entries.
  const start = localIdx - authIdx;
  const isThere = authoritative
    .slice(0, authIdx)
    .every((entry, index) => start >= 0 && isSameHistoryEntry(local[start + index]!, entry));
  return isThere ? { localIdx, authIdx } : { localIdx: Math.max(0, start), authIdx: 0 };
}

/** How many entries at the end of one list are those at the beginning of the other. */
function longestOverlap<Entry>(ending: Entry[], beginning: Entry[], isSame: (a: Entry, b: Entry) => boolean): number {
  for (let length = Math.min(ending.length, beginning.length); length > 0; length--) {
    const start = ending.length - length;
    if (beginning.slice(0, length).every((entry, index) => isSame(ending[start + index]!, entry))) return length;
  }
  return 0;
}

const indexesOfUser = (entries: ConversationEntry[]) =>
  entries.flatMap(({ role }, index) => (role === 'user' ? [index] : []));

/** Returns undefined if the whole conversation would have to be compared. */
export function getReconciliationTailState(
  local: ConversationEntry[],
  authoritative: ConversationEntry[],
  alignment?: TailAlignment,
): ReconciliationTailState | undefined {
  if (!alignment || (alignment.localIdx === 0 && alignment.authIdx === 0)) return undefined;
  const authoritativeTail = authoritative.slice(alignment.authIdx);
  const localTail = local.slice(alignment.localIdx);
  const isInSync =
    authoritativeTail.length === localTail.length &&
    localTail.every((entry, index) => isSameReconciledEntry(entry, authoritativeTail[index]!));
  return { authoritativeTail, localTail, isInSync };
}

/** Turns stored messages into entries. `normalize` removes what a chat platform has added to a text. */
export function buildLocalReconciledEntries(
  messages: CoworkMessage[],
  normalize: (role: ConversationEntry['role'], text: string) => string = (_role, text) => text,
): ConversationEntry[] {
  return messages.flatMap(({ type: role, content, timestamp, metadata }) => {
    if (role !== 'user' && role !== 'assistant') return [];
    const text = normalize(role, content.trim());
    const isEmpty = !text && !getLocalMediaAttachmentsKey(metadata);
    return isEmpty || shouldSuppressHeartbeatText(role, text) ? [] : [{ role, text, timestamp, metadata }];
  });
}
