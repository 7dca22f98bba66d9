/*
 * Turns a session key into a conversation by asking the store, then the gateway, then the
 * transcript files, and stops at the first that has messages. What comes from the gateway or a
 * file goes through the same conversion into a session object that is built only for the caller.
 * Its ids begin with `transient-` and match no stored row. Errors of the gateway or of reading a
 * file are logged and end in null.
 */
import fs from 'node:fs/promises';
import path from 'node:path';
import type { CoworkStore } from '@main/cowork';
import { AgentId } from '@shared/agents/constants';
import { isValidAgentId } from '@shared/cowork/agentId';
import { CoworkForkMode } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { extractAgentIdFromKey, parseManagedSessionKey } from '@shared/cowork/sessionKeys';
import { isRecord, parseJson } from '@shared/json';
import { agentSessionsDir, type GatewayClientLike } from '@shared/runtime';
import { extractGatewayHistoryEntry, parseHistoryTimestamp } from '../history/gatewayHistory';
import { readToolMessages } from '../subagents/historyParser';

const FULL_HISTORY_SYNC_LIMIT = 1_000;
const HISTORY_TIMEOUT_MS = 10_000;
/**
 * Takes the id from keys like `agent:main:cron:tea:run:<id>`. The id must end at a colon or at the
 * end of the key, so one with 37 characters does not match at all.
 */
const RUN_ID = /(?:^|:)run:([\da-f-]{36})(?=:|$)/i;

interface SessionSources {
  stateDir: string;
  getGatewayClient(): GatewayClientLike | null;
  store: Pick<CoworkStore, 'getSession' | 'getSessionIdByClaudeSessionId'>;
}

/**
 * Returns the conversation behind a key of the runtime, without storing it. Conversations that the runtime has put away
 * are read from their files. Never fails.
 */
export async function fetchSessionByKey(
  sources: SessionSources,
  sessionKey: string,
  { sessionId }: { sessionId?: string } = {},
): Promise<CoworkSession | null> {
  const managed = parseManagedSessionKey(sessionKey);
  // This answer is final: if the named session is gone, the result is null and the gateway is not
  // asked.
  if (managed) return sources.store.getSession(managed.sessionId);
  // The key of a run is never stored: it stands for this run alone.
  const localId = sources.store.getSessionIdByClaudeSessionId(sessionKey);
  const local = localId ? sources.store.getSession(localId) : null;
  // A session without messages is no answer yet, so the search goes on.
  if (local && local.messages.length > 0) return local;
  try {
    // Without a client this gives undefined, which leads on to the transcript. A request that is
    // rejected goes to the catch instead and returns null.
    const history = await sources
      .getGatewayClient()
      ?.request<{ messages?: unknown }>(
        'chat.history',
        { sessionKey, limit: FULL_HISTORY_SYNC_LIMIT },
        { timeoutMs: HISTORY_TIMEOUT_MS },
      );
    const messages = Array.isArray(history?.messages) ? history.messages : [];
    // The await has to stay inside the try, or a failed file read would reject the caller's
    // promise.
    return toSession(sessionKey, messages.length > 0 ? messages : await readTranscript(sources, sessionKey, sessionId));
  } catch (error) {
    console.error('[OpenClawRuntime] fetchSessionByKey: failed to fetch history:', error);
    return null;
  }
}

async function readTranscript({ stateDir }: SessionSources, key: string, sessionId = ''): Promise<unknown[]> {
  // A given session id wins if it has the right form, else the one in the key is used. Both
  // patterns admit only hex digits and hyphens, so the id can't bring a path separator into the
  // file name.
  const id = /^[\da-f-]{36}$/i.test(sessionId.trim()) ? sessionId.trim() : RUN_ID.exec(key)?.[1];
  const agentId = extractAgentIdFromKey(key) ?? AgentId.Main;
  // The agent id comes from the key and becomes part of a path, so it is checked before the folder
  // is read.
  if (!id || !isValidAgentId(agentId)) return [];
  const dir = path.join(stateDir, agentSessionsDir(agentId));
  const names = await fs.readdir(dir).catch(() => []);
  // The live transcript goes before one that was put away, whose name continues after `.deleted.`.
  const name = names.find(it => it === `${id}.jsonl`) ?? names.find(it => it.startsWith(`${id}.jsonl.deleted.`));
  if (!name) {
    console.log('[OpenClawRuntime] readFromTranscript: no transcript found for sessionId:', id);
    return [];
  }
  const lines = (await fs.readFile(path.join(dir, name), 'utf8')).split('\n').map(parseJson);
  // The runtime's own messages are hidden from the user.
  return lines.flatMap(line =>
    isRecord(line) && line.type === 'message' && isRecord(line.message) && !line.message.hidden ? [line.message] : [],
  );
}

/**
 * One raw message can become several: its text, then its tool calls or results. If it has no text
 * entry, only the tool messages remain.
 */
function readMessages(raw: unknown): Omit<CoworkMessage, 'id'>[] {
  // All parts share one time. A missing timestamp, or 0, is replaced by the current time.
  const timestamp = (isRecord(raw) && parseHistoryTimestamp(raw)) || Date.now();
  const tools = readToolMessages(raw).map(message => ({ ...message, timestamp }));
  const entry = extractGatewayHistoryEntry(raw);
  if (!entry) return tools;
  const { role, text, mediaAttachments } = entry;
  const metadata = {
    ...(role === 'assistant' && { isStreaming: false, isFinal: true }),
    ...(role === 'user' && mediaAttachments && { localMediaAttachments: mediaAttachments }),
  };
  // The text stands before the calls, as the agent spoke before it used the tool.
  return [{ type: role, content: text, timestamp, metadata }, ...tools];
}

function toSession(sessionKey: string, history: unknown[]): CoworkSession | null {
  // Numbered after flattening, so that parts of the same raw message get different ids: two raw
  // messages with three parts give `transient-0` to `transient-2`.
  const messages = history.flatMap(readMessages).map((message, index) => ({ id: `transient-${index}`, ...message }));
  // The times at the end are read from the first and last message, so the list must not be empty
  // from here on.
  if (messages.length === 0) return null;
  return {
    id: `transient-${sessionKey}`,
    title: sessionKey.split(':').at(-1) || 'Cron Session',
    claudeSessionId: null,
    status: 'completed',
    pinned: false,
    pinOrder: null,
    cwd: '',
    systemPrompt: '',
    modelOverride: '',
    codingOptimized: false,
    executionMode: 'local',
    activeSkillIds: [],
    agentId: extractAgentIdFromKey(sessionKey) ?? AgentId.Main,
    messages,
    messagesOffset: 0,
    totalMessages: messages.length,
    goal: null,
    parentSessionId: null,
    forkedAt: null,
    forkMode: CoworkForkMode.None,
    forkedFromMessageId: null,
    forkWorkspacePath: null,
    forkGitBranch: null,
    forkGitBaseRef: null,
    createdAt: messages[0]!.timestamp,
    updatedAt: messages.at(-1)!.timestamp,
  };
}
