/*
 * Creates a new session from an existing one by copying its messages, up to a chosen one if
 * wanted. forkSession first checks the request, reads the rows and picks a summary, all without
 * writing. Then one transaction inserts the session, the summary, the messages and the capsule.
 * Copies get new message and tool ids, kept in two maps, so that references between messages lead
 * to the copies and not back to the source. A summary is never copied as an ordinary message but
 * chosen anew for each fork.
 */
import { randomUUID } from 'node:crypto';
import { CoworkForkMode, CoworkSelectedTextSource, CoworkSystemMessageKind } from '@shared/cowork/enums';
import type { CoworkMessageMetadata, CoworkSession } from '@shared/cowork/records';
import { isRecord, parseJson } from '@shared/json';
import type { StoreContext } from '../context';
import { DISPLAY_KEY, DISPLAY_ORDER, insertMessage, type MessageRow } from '../messages/messages';
import { getSession } from '../sessions/sessions';
import { copyContinuityCapsuleToFork } from './capsules';

export interface ForkContextMessage {
  content: string;
  metadata?: CoworkMessageMetadata;
}

export interface ForkRequest {
  sourceSessionId: string;
  forkMode?: CoworkForkMode;
  title?: string;
  cwdOverride?: string;
  /** The last message to copy. Without it, the whole conversation is copied. */
  forkedFromMessageId?: string;
  /**
   * Candidates for the summary in order of preference. At most one is stored.
   */
  contextMessages?: ForkContextMessage[];
  /**
   * This and the two git fields are only recorded in the session's row; forkSession creates no
   * directory or branch from them.
   */
  workspacePath?: string;
  gitBranch?: string;
  gitBaseRef?: string;
}

interface ForkBoundary {
  /**
   * Null for a message without a place in the sequence, such as a fork's summary.
   */
  sequence: number | null;
  createdAt: number;
}

/** Metadata that refers to the run and has no meaning in another session. */
const RUN_BOUND_KEYS = [
  'mediaStatusDetails',
  'pendingApproval',
  'requestId',
  'runId',
  'turnToken',
  'openClawRunId',
  'openClawSessionKey',
];

/** Creates a session with a copy of a conversation. If anything fails, nothing is created. */
export function forkSession(store: StoreContext, request: ForkRequest): CoworkSession {
  const { sourceSessionId, forkMode = CoworkForkMode.Conversation } = request;
  // The messages to copy aren't taken from this object. They are read as raw rows below, with
  // their sequence and metadata text.
  const source = getSession(store, sourceSessionId, 0);
  if (!source) throw new Error(`Session ${sourceSessionId} not found`);
  if (source.status === 'running') throw new Error('Cannot fork a running session.');

  // A blank id counts as none and so means the whole conversation.
  const forkPointId = request.forkedFromMessageId?.trim() || null;
  const boundary = forkPointId ? getMessageForkBoundary(store, sourceSessionId, forkPointId) : null;
  // Catches an unknown message and also one without a sequence. Without this check the null would
  // reach getForkSourceMessages, where it means no limit, and everything would be copied.
  if (forkPointId && (boundary?.sequence ?? null) === null) {
    throw new Error(`Message ${forkPointId} not found in session ${sourceSessionId}`);
  }
  const messages = getForkSourceMessages(store, sourceSessionId, boundary?.sequence ?? null, forkPointId);
  // All new ids exist before the first row is inserted, so a snippet can be pointed at its copy
  // wherever that stands in the order.
  const newIds = new Map(messages.map(message => [message.id, randomUUID() as string]));
  // Filled while the messages are copied. The first message with a tool id creates the
  // replacement, and later ones with the same id reuse it.
  const newToolUseIds = new Map<string, string>();
  const contextMessage = chooseContextMessage(store, sourceSessionId, request.contextMessages ?? [], boundary);
  const id = randomUUID();
  const now = Date.now();

  store.inTransaction(() => {
    store.run(
      `INSERT INTO cowork_sessions (id, title, claude_session_id, status, pinned, pin_order, cwd, system_prompt,
         model_override, coding_optimized, execution_mode, active_skill_ids, agent_id, parent_session_id,
         forked_from_message_id, forked_at, fork_mode, fork_workspace_path, fork_git_branch, fork_git_base_ref,
         created_at, updated_at)
       VALUES (?, ?, NULL, 'idle', 0, NULL, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        id,
        request.title?.trim() || `${source.title} (fork)`,
        request.cwdOverride ?? source.cwd,
        source.systemPrompt,
        source.modelOverride,
        source.codingOptimized ? 1 : 0,
        source.executionMode,
        JSON.stringify(source.activeSkillIds),
        source.agentId,
        sourceSessionId,
        forkPointId,
        now,
        forkMode,
        request.workspacePath ?? null,
        request.gitBranch ?? null,
        request.gitBaseRef ?? null,
        now,
        now,
      ],
    );
    // The given metadata may override hidden, but the kind is set last and is never blank. Only
    // with the summary kind can a later fork of this fork find the message again.
    if (contextMessage) {
      const content = contextMessage.content.trim();
      const metadata = {
        hidden: true,
        ...contextMessage.metadata,
        kind: contextMessage.metadata?.kind || CoworkSystemMessageKind.ForkCompactionSummary,
      };
      // Without a sequence it sorts behind all later messages, so it is always on the latest page.
      insertMessage(store, id, randomUUID(), { type: 'system', content, metadata }, now, null);
    }
    // The copies keep their times and sequence, so they show in the same order as in the source.
    for (const { id: oldId, type, content, metadata, created_at, sequence } of messages) {
      store.run(
        `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
        [
          newIds.get(oldId),
          id,
          type,
          content,
          sanitizeForkMessageMetadata(type, metadata, newIds, newToolUseIds),
          created_at,
          sequence,
        ],
      );
    }
    copyContinuityCapsuleToFork(store, sourceSessionId, id, now);
  });

  // Read back from the database, so the caller gets the session as it was stored.
  const fork = getSession(store, id);
  if (!fork) throw new Error(`Forked session ${id} could not be loaded`);
  return fork;
}

export function getMessageTimestamp(store: StoreContext, sessionId: string, messageId: string): number | null {
  return getMessageForkBoundary(store, sessionId, messageId)?.createdAt ?? null;
}

/**
 * Both ids have to match, so a message of another session is not found. A row whose time isn't a
 * number gives null as well.
 */
function getMessageForkBoundary(store: StoreContext, sessionId: string, messageId: string): ForkBoundary | null {
  const row = store.getOne<{ sequence: number | null; created_at: unknown }>(
    'SELECT sequence, created_at FROM cowork_messages WHERE id = ? AND session_id = ?',
    [messageId, sessionId],
  );
  return typeof row?.created_at === 'number' ? { sequence: row.sequence, createdAt: row.created_at } : null;
}

function getForkSourceMessages(
  store: StoreContext,
  sessionId: string,
  highestSequence: number | null,
  forkPointId: string | null,
): MessageRow[] {
  // With a limit, the chosen message is included and rows without a sequence are left out. Without
  // one, all rows of the session are read and only the filter below decides.
  const rows =
    highestSequence === null
      ? store.getAll<MessageRow>(`SELECT * FROM cowork_messages WHERE session_id = ? ORDER BY ${DISPLAY_ORDER}`, [
          sessionId,
        ])
      : store.getAll<MessageRow>(
          `SELECT * FROM cowork_messages
           WHERE session_id = ? AND ${DISPLAY_KEY} <= ? AND sequence IS NOT NULL ORDER BY ${DISPLAY_ORDER}`,
          [sessionId, highestSequence],
        );
  return rows.filter(row => shouldCopyForkMessage(row, forkPointId));
}

function shouldCopyForkMessage(message: MessageRow, forkPointId: string | null): boolean {
  const metadata = parseRecord(message.metadata);
  // Without readable metadata there is no sign of a summary or an unfinished answer, so the
  // message is copied.
  if (!metadata) return true;
  // Skipped here, because an inherited summary becomes the context message of the next fork.
  if (metadata.kind === CoworkSystemMessageKind.ForkCompactionSummary) return false;
  const isUnfinished = message.type === 'assistant' && metadata.isStreaming === true;
  if (!isUnfinished) return true;
  // An unfinished answer survives only as the chosen end, and only if it has some text. Being
  // chosen is not enough for a blank one.
  if (message.id !== forkPointId || !message.content?.trim()) return false;
  console.warn(`[CoworkFork] preserving selected assistant message ${message.id} despite stale streaming metadata.`);
  return true;
}

/** Returns the given summary, else the one that the source itself started with. */
function chooseContextMessage(
  store: StoreContext,
  sourceId: string,
  provided: ForkContextMessage[],
  boundary: ForkBoundary | null,
): ForkContextMessage | undefined {
  const isUsable = (message: ForkContextMessage) =>
    message.content.trim() !== '' && shouldCopyForkContextMessage(message, boundary);
  // The summaries of the source are looked up only if none of the given ones is usable, and they
  // have to pass the same check.
  return provided.find(isUsable) ?? findInheritedSummaries(store, sourceId).find(isUsable);
}

/**
 * The newest comes first, and rowid decides between equal times. The kind is inside the JSON, so
 * it is checked after parsing and not in the query.
 */
function findInheritedSummaries(store: StoreContext, sourceId: string): ForkContextMessage[] {
  return store
    .getAll<MessageRow>(
      `SELECT content, metadata FROM cowork_messages
       WHERE session_id = ? AND type = 'system' AND metadata IS NOT NULL ORDER BY created_at DESC, rowid DESC`,
      [sourceId],
    )
    .map(({ content, metadata }) => ({ content: content ?? '', metadata: parseRecord(metadata) }))
    .filter(({ metadata }) => metadata?.kind === CoworkSystemMessageKind.ForkCompactionSummary);
}

/** Skip summaries that include messages after the fork point. */
function shouldCopyForkContextMessage({ metadata }: ForkContextMessage, boundary: ForkBoundary | null): boolean {
  const madeAt = metadata?.checkpointCreatedAt;
  // Without a fork point everything is copied, so no summary can tell too much. One without a time
  // is accepted. With a fork point at 100, a summary made at 100 passes and one made at 101 does
  // not.
  return !boundary || typeof madeAt !== 'number' || madeAt <= boundary.createdAt;
}

/**
 * Returns null instead of '{}' when nothing is left, so metadata with only a runId disappears. An
 * assistant message with isStreaming true ends up with isFinal true.
 */
function sanitizeForkMessageMetadata(
  type: string,
  text: string | null,
  newIds: Map<string, string>,
  newToolUseIds: Map<string, string>,
): string | null {
  const metadata = parseRecord(text);
  if (!metadata) return null;
  // Has to be read before the next line deletes the flag.
  const wasUnfinished = type === 'assistant' && metadata.isStreaming === true;
  delete metadata.isStreaming;
  if (wasUnfinished) metadata.isFinal = true;
  for (const key of RUN_BOUND_KEYS) delete metadata[key];
  // Calls run side by side, so only this id tells which result belongs to which call.
  const { toolUseId } = metadata;
  if (toolUseId) {
    if (!newToolUseIds.has(toolUseId)) newToolUseIds.set(toolUseId, randomUUID());
    metadata.toolUseId = newToolUseIds.get(toolUseId);
  }
  const snippets: unknown = metadata.selectedTextSnippets;
  if (Array.isArray(snippets)) {
    Object.assign(metadata, { selectedTextSnippets: snippets.map(snippet => pointToCopy(snippet, newIds)) });
  }
  return Object.keys(metadata).length > 0 ? JSON.stringify(metadata) : null;
}

/**
 * Changes only snippets that quote an assistant message which was copied as well. Others are
 * returned as they are, so a quote from a message that was left out keeps its old id. Where
 * sourceType is missing, sourceMessageType decides.
 */
function pointToCopy(snippet: unknown, newIds: Map<string, string>): unknown {
  if (!isRecord(snippet) || typeof snippet.sourceMessageId !== 'string') return snippet;
  const sourceType = snippet.sourceType ?? snippet.sourceMessageType;
  const copy = newIds.get(snippet.sourceMessageId);
  // Both ids are replaced together below, so they can't end up naming different messages.
  if (sourceType !== CoworkSelectedTextSource.AssistantMessage || !copy) return snippet;
  return { ...snippet, sourceMessageId: copy, sourceId: copy };
}

/**
 * Null, empty text and JSON that isn't an object all give undefined, which the callers treat as
 * having no metadata.
 */
function parseRecord(text: string | null): CoworkMessageMetadata | undefined {
  const value = text ? parseJson(text) : undefined;
  return isRecord(value) ? value : undefined;
}
