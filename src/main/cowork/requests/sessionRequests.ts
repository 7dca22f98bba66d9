/*
 * Connects the window's requests about stored sessions to the session store, and to the router
 * where a running turn or the engine's context matters. Functions given to `handle` return a
 * result or throw, while those given to `answer` catch errors and build the failed result
 * themselves. Deletion keeps a fixed order: stop the turn, delete the stored session, forget what
 * else belongs to it, then publish the change. Forking checks the source first, asks the router
 * for a summary, and only then creates the new session.
 */
import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import type { SentOf } from '@shared/bridge/define';
import { cowork } from '@shared/cowork/bridge';
import { COWORK_MESSAGE_PAGE_SIZE, COWORK_SESSION_PAGE_SIZE } from '@shared/cowork/constants';
import {
  CoworkContextUsageFailureReason,
  CoworkContextUsageSource,
  CoworkForkMode,
  CoworkSessionStatus,
  CoworkSystemMessageKind,
} from '@shared/cowork/enums';
import type { CoworkForkCompactionSummary, CoworkMessageMetadata } from '@shared/cowork/records';
import type { CoworkHandlerDeps } from './deps';
import { forgetSession } from './forgetSession';

/** Handles requests for stored sessions. None of them starts the gateway. */
export function registerSessionRequests({ answer, handle }: MainBridge, deps: CoworkHandlerDeps): void {
  // Looked up for each request, so registering the handlers does not need the store yet.
  const store = () => deps.getCoworkStore();

  // A request without arguments becomes an empty object, because `listSessions` destructures it
  // and takes its defaults from there.
  handle(cowork.listSessions, 'Failed to list sessions', request => listSessions(deps, request ?? {}));

  // An unknown id is not an error here: it is logged, and the answer has no session in it.
  handle(cowork.getSession, 'Failed to get session', sessionId => {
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
    cowork.getSessionMessages,
    'Failed to get session messages',
    ({ sessionId, limit = COWORK_MESSAGE_PAGE_SIZE, offset = 0 }) => {
      const total = store().countSessionMessages(sessionId);
      return { messages: store().getPagedSessionMessages(sessionId, limit, offset), offset, total };
    },
  );

  handle(cowork.getSessionMessageRailIndex, 'Failed to get session messages', sessionId => ({
    items: store().getSessionMessageRailIndex(sessionId),
  }));

  // An undefined order is sent as null, so the field is there for unpinned sessions too.
  handle(cowork.setSessionPinned, 'Failed to update session pin', ({ sessionId, pinned }) => ({
    pinOrder: store().setSessionPinned(sessionId, pinned) ?? null,
  }));

  handle(cowork.renameSession, 'Failed to rename session', ({ sessionId, title }) => {
    // A title of spaces only is refused before the store is touched.
    if (!title.trim()) throw new Error('Title is required');
    store().updateSession(sessionId, { title: title.trim() }, { touchUpdatedAt: false });
  });

  handle(cowork.forkSession, 'Failed to fork session', request => forkSession(deps, request));

  handle(cowork.deleteSession, 'Failed to delete session', sessionId => {
    // Must come before the deletion, or a running turn could go on working for a session that is
    // no longer stored.
    deps.router.stopSession(sessionId);
    store().deleteSession(sessionId);
    forgetSession(deps, sessionId);
    deps.bridge.publish(cowork.onSessionsChanged, { sessionIds: [sessionId] });
  });

  handle(cowork.deleteSessions, 'Failed to batch delete sessions', listed => {
    // Removes duplicates, so each session is stopped and forgotten once: a, b, a becomes a, b.
    const sessionIds = [...new Set(listed)];
    for (const sessionId of sessionIds) deps.router.stopSession(sessionId);
    store().deleteSessions(sessionIds);
    for (const sessionId of sessionIds) forgetSession(deps, sessionId);
    // One event covers the whole batch, after all cleanup is done.
    deps.bridge.publish(cowork.onSessionsChanged, { sessionIds });
  });

  handle(cowork.compactContext, 'Failed to compact context', async sessionId => {
    try {
      // The `await` is needed: without it a rejected promise would leave the function past the
      // `catch`, and the failure would not be logged here.
      return await deps.router.compactContext(sessionId);
    } catch (error) {
      console.error(`[CoworkIPC] manual context compaction failed for session ${sessionId}:`, error);
      throw error;
    }
  });

  answer(cowork.getContextUsage, async sessionId => {
    try {
      // No usage still counts as success, with the source `Unavailable`. Only a thrown error gives
      // a failed answer with a reason.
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

  answer(cowork.remoteManaged, sessionId => {
    try {
      // If there is no manager, no store or no mapping, the chain ends in a falsy value and the
      // session counts as not remotely managed.
      const mapping = deps.getIMGatewayManager()?.getIMStore()?.getSessionMappingByCoworkSessionId(sessionId);
      return { success: true, remoteManaged: !!mapping };
    } catch (error) {
      return { ...failure(error, 'Failed to check remote managed session'), remoteManaged: false };
    }
  });
}

function listSessions(
  deps: CoworkHandlerDeps,
  {
    limit = COWORK_SESSION_PAGE_SIZE,
    offset = 0,
    agentId,
    searchQuery,
  }: NonNullable<SentOf<typeof cowork.listSessions>[0]>,
) {
  const startedAt = Date.now();
  const store = deps.getCoworkStore();
  // A query of spaces only becomes empty, and is then handled and logged like no query.
  const query = searchQuery?.trim() ?? '';
  const sessions = store.searchSessions({ query, limit, offset, agentId });
  // Must get the same query and agent as the search above, or `hasMore` would compare a page with
  // the total of another list.
  const total = store.countSearchSessions({ query, agentId });
  if (query) {
    // Logs the length of the query, not its text.
    console.debug(
      `[CoworkIPC] search of ${query.length} characters: ${sessions.length} of ${total} sessions from offset ${offset} in ${Date.now() - startedAt} ms.`,
    );
  }
  // Uses the number of sessions found, not the limit. With 35 in total, 10 sessions from offset 20
  // give 30 < 35, so there are more; 5 sessions from offset 30 give 35 < 35, so there are none.
  return { sessions, hasMore: offset + sessions.length < total };
}

async function forkSession(
  { getCoworkStore, router, screenshots }: CoworkHandlerDeps,
  request: SentOf<typeof cowork.forkSession>[0],
) {
  const store = getCoworkStore();
  const sourceSessionId = request.sessionId?.trim();
  if (!sourceSessionId) throw new Error('Session id is required');
  const source = store.getSession(sourceSessionId, 0);
  if (!source) throw new Error('Session not found');
  // Checks both the stored status and the router, because a turn that is just starting is also
  // active for the router.
  if (source.status === CoworkSessionStatus.Running || router.isSessionActive(sourceSessionId)) {
    throw new Error('Please stop the current task before forking it.');
  }
  // A blank id becomes undefined. Then no timestamp is looked up, and the summary is requested
  // without a time limit.
  const forkedFromMessageId = request.forkedFromMessageId?.trim() || undefined;
  const time = forkedFromMessageId ? store.getMessageTimestamp(sourceSessionId, forkedFromMessageId) : undefined;
  // Done before the fork is stored, so if this fails, no new session is left behind.
  const summary = await router.getForkCompactionSummary(sourceSessionId, time ?? undefined);
  const session = store.forkSession({
    sourceSessionId,
    forkMode: CoworkForkMode.Conversation,
    forkedFromMessageId,
    title: request.title,
    contextMessages: summary ? [{ content: summary.summary, metadata: describeSummary(sourceSessionId, summary) }] : [],
  });
  // Needs the new session's id, so it runs after the fork. A failed copy is only logged, because
  // the forked conversation can be used without the screenshots.
  await screenshots.copyDraft(sourceSessionId, session.id).catch(error => {
    console.warn(`[CoworkFork] session ${session.id} has no copies of the screenshots:`, error);
  });
  console.log(`[CoworkFork] session ${session.id} forked from ${sourceSessionId}${summary ? ' with a summary' : ''}.`);
  return { session };
}

function describeSummary(sourceSessionId: string, summary: CoworkForkCompactionSummary): CoworkMessageMetadata {
  // Absent details are stored as null, but `truncated` is added only when it is true: spreading
  // false or undefined adds no field.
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
