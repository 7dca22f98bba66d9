import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import { CoworkIpcChannel } from '@shared/cowork/channels';
import { COWORK_MESSAGE_PAGE_SIZE, COWORK_SESSION_PAGE_SIZE } from '@shared/cowork/constants';
import {
  CoworkContextUsageFailureReason,
  CoworkContextUsageSource,
  CoworkForkMode,
  CoworkSessionStatus,
  CoworkSystemMessageKind,
} from '@shared/cowork/enums';
import type { CoworkForkCompactionSummary, CoworkMessageMetadata } from '@shared/cowork/records';
import type { Answering } from './answering';
import type { CoworkHandlerDeps } from './deps';
import { forgetSession } from './forgetSession';

interface SessionListRequest {
  limit?: number;
  offset?: number;
  agentId?: string;
  searchQuery?: string;
}

/** Lists, reads, changes and deletes sessions. None of these requests starts the gateway. */
export function registerSessionRequests(
  { registerHandler }: Pick<MainBridge, 'registerHandler'>,
  handle: Answering,
  deps: CoworkHandlerDeps,
): void {
  const store = () => deps.getCoworkStore();

  handle('cowork:session:list', 'Failed to list sessions', (request?: SessionListRequest) =>
    listSessions(deps, request ?? {}),
  );

  handle('cowork:session:get', 'Failed to get session', (sessionId: string) => {
    const session = store().getSession(sessionId);
    if (session) {
      const { messages, totalMessages, messagesOffset } = session;
      console.log(
        `[CoworkIPC] loaded session ${sessionId}; returned ${messages.length} of ${totalMessages} messages from offset ${messagesOffset}.`,
      );
    } else console.warn(`[CoworkIPC] session ${sessionId} was not found during load.`);
    return { session };
  });

  handle(
    'cowork:session:getMessages',
    'Failed to get session messages',
    ({
      sessionId,
      limit = COWORK_MESSAGE_PAGE_SIZE,
      offset = 0,
    }: {
      sessionId: string;
      limit?: number;
      offset?: number;
    }) => {
      const total = store().countSessionMessages(sessionId);
      return { messages: store().getPagedSessionMessages(sessionId, limit, offset), offset, total };
    },
  );

  handle(CoworkIpcChannel.GetSessionMessageRailIndex, 'Failed to get session messages', (sessionId: string) => ({
    items: store().getSessionMessageRailIndex(sessionId),
  }));

  handle(
    'cowork:session:pin',
    'Failed to update session pin',
    ({ sessionId, pinned }: { sessionId: string; pinned: boolean }) => ({
      pinOrder: store().setSessionPinned(sessionId, pinned) ?? null,
    }),
  );

  handle(
    'cowork:session:rename',
    'Failed to rename session',
    ({ sessionId, title }: { sessionId: string; title: string }) => {
      if (!title.trim()) throw new Error('Title is required');
      store().updateSession(sessionId, { title: title.trim() }, { touchUpdatedAt: false });
      return {};
    },
  );

  handle(CoworkIpcChannel.ForkSession, 'Failed to fork session', request => forkSession(deps, request));

  handle('cowork:session:delete', 'Failed to delete session', (sessionId: string) => {
    deps.router.stopSession(sessionId);
    store().deleteSession(sessionId);
    forgetSession(deps, sessionId);
    return {};
  });

  handle('cowork:session:deleteBatch', 'Failed to batch delete sessions', (listed: string[]) => {
    const sessionIds = [...new Set(listed)];
    for (const sessionId of sessionIds) deps.router.stopSession(sessionId);
    store().deleteSessions(sessionIds);
    for (const sessionId of sessionIds) forgetSession(deps, sessionId);
    return {};
  });

  handle('cowork:session:compactContext', 'Failed to compact context', async (sessionId: string) => {
    try {
      return await deps.router.compactContext(sessionId);
    } catch (error) {
      console.error(`[CoworkIPC] manual context compaction failed for session ${sessionId}:`, error);
      throw error;
    }
  });

  registerHandler('cowork:session:contextUsage', async (_event, sessionId: string) => {
    try {
      const usage = await deps.router.getContextUsage(sessionId);
      const source = usage ? CoworkContextUsageSource.Live : CoworkContextUsageSource.Unavailable;
      return { success: true, usage, source };
    } catch (error) {
      return {
        ...failure(error, 'Failed to get context usage'),
        reason: CoworkContextUsageFailureReason.GatewayError,
      };
    }
  });

  registerHandler('cowork:session:remoteManaged', (_event, sessionId: string) => {
    try {
      const mapping = deps.getIMGatewayManager()?.getIMStore()?.getSessionMappingByCoworkSessionId(sessionId);
      return { success: true, remoteManaged: !!mapping };
    } catch (error) {
      return { ...failure(error, 'Failed to check remote managed session'), remoteManaged: false };
    }
  });

  // Notifications will want to know what the user has seen.
  handle(CoworkIpcChannel.MarkSessionViewed, '', () => ({}));
  handle(CoworkIpcChannel.SetActiveSession, '', () => ({}));
}

function listSessions(
  deps: CoworkHandlerDeps,
  { limit = COWORK_SESSION_PAGE_SIZE, offset = 0, agentId, searchQuery }: SessionListRequest,
): object {
  const startedAt = Date.now();
  const store = deps.getCoworkStore();
  const query = searchQuery?.trim() ?? '';
  const sessions = store.searchSessions({ query, limit, offset, agentId });
  const total = store.countSearchSessions({ query, agentId });
  if (query) {
    console.debug(
      `[CoworkIPC] search of ${query.length} characters: ${sessions.length} of ${total} sessions from offset ${offset} in ${Date.now() - startedAt} ms.`,
    );
  }
  return { sessions, hasMore: offset + sessions.length < total };
}

async function forkSession(
  { getCoworkStore, router }: CoworkHandlerDeps,
  request: { sessionId?: string; forkedFromMessageId?: string; title?: string },
): Promise<object> {
  const store = getCoworkStore();
  const sourceSessionId = request.sessionId?.trim();
  if (!sourceSessionId) throw new Error('Session id is required');
  const source = store.getSession(sourceSessionId, 0);
  if (!source) throw new Error('Session not found');
  if (source.status === CoworkSessionStatus.Running || router.isSessionActive(sourceSessionId)) {
    throw new Error('Please stop the current task before forking it.');
  }
  const forkedFromMessageId = request.forkedFromMessageId?.trim() || undefined;
  const time = forkedFromMessageId ? store.getMessageTimestamp(sourceSessionId, forkedFromMessageId) : undefined;
  const summary = await router.getForkCompactionSummary(sourceSessionId, time ?? undefined);
  const session = store.forkSession({
    sourceSessionId,
    forkMode: CoworkForkMode.Conversation,
    forkedFromMessageId,
    title: request.title,
    contextMessages: summary ? [{ content: summary.summary, metadata: describeSummary(sourceSessionId, summary) }] : [],
  });
  console.log(`[CoworkFork] session ${session.id} forked from ${sourceSessionId}${summary ? ' with a summary' : ''}.`);
  return { session };
}

function describeSummary(sourceSessionId: string, summary: CoworkForkCompactionSummary): CoworkMessageMetadata {
  return {
    kind: CoworkSystemMessageKind.ForkCompactionSummary,
    sourceSessionId,
    sourceSessionKey: summary.sessionKey,
    checkpointId: summary.checkpointId ?? null,
    checkpointReason: summary.reason ?? null,
    checkpointCreatedAt: summary.createdAt ?? null,
    tokensBefore: summary.tokensBefore ?? null,
    tokensAfter: summary.tokensAfter ?? null,
    ...(summary.truncated && { truncated: true }),
  };
}
