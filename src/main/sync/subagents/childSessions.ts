/*
 * Gives a helper's run a session in the store and keeps that session's status in step with the
 * run. A caller asks shouldMaterialize first, because materialize does not check it; materialize
 * then creates or refreshes the session, and finalizePassive later finds it by its key and sets
 * the final status. Both write to the store first, then tell the listeners, and last start a
 * history sync in the background. A failed sync is logged and does not undo the status.
 */
import type { CoworkStore } from '@main/cowork';
import { AgentId } from '@shared/agents/constants';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import { parseAgentIdFromSubagentSessionKey } from '@shared/cowork/sessionKeys';
import type { SubagentRunStatus } from '@shared/cowork/subagents';

export interface SubagentChildSessionParams {
  runId: string;
  parentSessionId: string;
  childSessionKey: string;
  agentId: string;
  task: string | null;
  label: string | null;
  status: SubagentRunStatus;
  createdAt: number;
}

export interface ChildSessionAccess {
  store: Pick<
    CoworkStore,
    'getSession' | 'updateSession' | 'upsertSubagentChildSession' | 'getAgent' | 'addMessage' | 'countSessionMessages'
  >;
  rememberSessionKey(sessionId: string, sessionKey: string): void;
  notifySessionsChanged(sessionId: string): void;
  emitSessionStatus(sessionId: string, status: CoworkSessionStatus): void;
  emitComplete(sessionId: string, sessionKey: string): void;
  emitError(sessionId: string, error: string): void;
  resolveSessionIdBySessionKey(sessionKey: string): string | null;
  syncSessionHistory(sessionId: string, sessionKey: string): Promise<void>;
}

/** How a helper's run has ended. "stopped" if the user has stopped the agent it works for. */
export type HelperEnding = 'done' | 'error' | 'stopped';

/** Returns how a run has ended, from its last event. */
export function endingOf(state: unknown, stopReason: unknown): HelperEnding {
  // An abort for another reason than "stopped" counts as an error, as does any state that is not
  // known here.
  if (state === 'final') return 'done';
  return state === 'aborted' && stopReason === 'stopped' ? 'stopped' : 'error';
}

/**
 * A stopped helper becomes idle, so a deliberate stop does not look like a failure.
 */
const SESSION_STATUS: Record<HelperEnding, CoworkSessionStatus> = {
  done: CoworkSessionStatus.Completed,
  error: CoworkSessionStatus.Error,
  stopped: CoworkSessionStatus.Idle,
};

/**
 * The limit includes the ellipsis.
 */
const MAX_TITLE_CHARS = 80;
const ELLIPSIS = '...';
const FALLBACK_TITLE = 'Subagent';

/** Creates a separate session in the sidebar for a helper that is another agent. */
export class SubagentSessionMaterializer {
  constructor(private readonly access: ChildSessionAccess) {}

  /**
   * A key that names no agent gets a session. Otherwise the helper's agent must differ from the
   * parent's, where a missing parent or a blank agent counts as main: "agent:critic:subagent:ab"
   * below a main parent gives true, "agent:main:subagent:ab" gives false.
   */
  shouldMaterialize({ childSessionKey, parentSessionId }: SubagentChildSessionParams): boolean {
    const agentId = parseAgentIdFromSubagentSessionKey(childSessionKey);
    if (!agentId) return true;
    const parent = this.access.store.getSession(parentSessionId, 0);
    return agentId !== (parent?.agentId.trim() || AgentId.Main);
  }

  /**
   * May be called repeatedly for one session, for example at the start of a run and again at its
   * end. A blank key or id is ignored, and errors are logged rather than thrown to the caller.
   */
  materialize(params: SubagentChildSessionParams, sessionId: string): void {
    const { runId, parentSessionId, childSessionKey, agentId, task, status, createdAt } = params;
    if (!childSessionKey.trim() || !sessionId.trim()) return;
    const { access } = this;
    const sessionStatus = status === 'running' ? CoworkSessionStatus.Running : SESSION_STATUS[status];
    try {
      const known = access.store.getSession(sessionId, 0);
      // Both sides must be settled to stop here. A session that is still running has to receive
      // its final status, and a new "running" has to reopen one that has ended.
      if (known && known.status !== CoworkSessionStatus.Running && status !== 'running') {
        // Old news, found in a history. The user may have renamed the session or gone on with it.
        access.rememberSessionKey(sessionId, childSessionKey);
        return;
      }
      access.store.upsertSubagentChildSession({
        id: sessionId,
        parentSessionId,
        childSessionKey,
        agentId: agentId || AgentId.Main,
        title: this.buildTitle(params),
        task: task ?? undefined,
        status: sessionStatus,
        createdAt,
      });
      // The runtime only reports answers, so store the task as the first message.
      if (task && access.store.countSessionMessages(sessionId) === 0) {
        // The count above keeps a repeated call from adding the task twice. The message is dated
        // with the start of the run, which puts it before the answers.
        access.store.addMessage(sessionId, { type: 'user', content: task }, createdAt);
      }
      console.log('[OpenClawRuntime] materialized subagent child session:', {
        runId,
        childSessionId: sessionId,
        parentSessionId,
        childSessionKey,
        agentId,
        runStatus: status,
        sessionStatus,
      });
      // The key is registered before the listeners are told and the sync starts, so both run with
      // the link in place.
      access.rememberSessionKey(sessionId, childSessionKey);
      access.notifySessionsChanged(sessionId);
      this.sync(sessionId, childSessionKey, 'subagent child history sync failed');
    } catch (error) {
      console.warn('[OpenClawRuntime] failed to materialize subagent child session:', error);
    }
  }

  /** Ends the session of a helper whose last event was not handled by a turn. */
  finalizePassive(sessionKey: string, status: HelperEnding): void {
    const { access } = this;
    const sessionId = access.resolveSessionIdBySessionKey(sessionKey);
    // Without a session for the key, nothing is stored and no event is sent.
    if (!sessionId) {
      console.log('[OpenClawRuntime] passive subagent finalize skipped: no session mapping', { sessionKey, status });
      return;
    }
    const next = SESSION_STATUS[status];
    // Read before the update overwrites it; it serves the log alone.
    const previousSessionStatus = access.store.getSession(sessionId, 0)?.status ?? 'unknown';
    console.log('[OpenClawRuntime] passive subagent finalize:', {
      sessionId,
      sessionKey,
      status,
      previousSessionStatus,
      nextSessionStatus: next,
    });
    // Stored before the events go out, so a listener that reads the session sees the new status.
    access.store.updateSession(sessionId, { status: next });
    access.emitSessionStatus(sessionId, next);
    // A stopped helper sends neither of these two events, just its status and the change notice.
    if (status === 'done') access.emitComplete(sessionId, sessionKey);
    if (status === 'error') access.emitError(sessionId, 'Subagent session failed.');
    access.notifySessionsChanged(sessionId);
    this.sync(sessionId, sessionKey, 'passive subagent final history sync failed');
  }

  /**
   * Takes the first name that is not blank: label, first line of the task, name of the agent, its
   * id, then the fixed fallback. A label " Verdict " gives "Verdict"; a blank task with the agent
   * "critic" gives the agent's name.
   */
  buildTitle({ label, task, agentId }: SubagentChildSessionParams): string {
    const agent = this.access.store.getAgent(agentId || AgentId.Main);
    return label?.trim() || firstLineOf(task ?? '') || agent?.name.trim() || agentId || FALLBACK_TITLE;
  }

  /**
   * Not awaited, so callers return before the history is there. The catch is needed here because a
   * try block around the call would miss a later rejection.
   */
  private sync(sessionId: string, sessionKey: string, failure: string): void {
    this.access
      .syncSessionHistory(sessionId, sessionKey)
      .catch(error => console.warn(`[OpenClawRuntime] ${failure}:`, error));
  }
}

function firstLineOf(task: string): string {
  const line =
    task
      .split(/\r?\n/)
      .find(each => each.trim())
      ?.trim() ?? '';
  // A line of 100 characters keeps 77 and gets three dots; one of exactly 80 stays whole.
  return line.length > MAX_TITLE_CHARS ? `${line.slice(0, MAX_TITLE_CHARS - ELLIPSIS.length)}${ELLIPSIS}` : line;
}
