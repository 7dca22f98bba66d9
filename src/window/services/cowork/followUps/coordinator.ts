/*
 * Decides when a queued message becomes the next turn of its session. The queue itself lives in
 * the store; the coordinator holds only short-lived marks for each session, which tell whether an
 * item is being sent, a turn is being stopped or a sent turn has yet to start. Completion events
 * and user picks both end in submit, which chooses an item and hands it to send; that prepares the
 * payload, requests the turn and then removes the item or marks it rejected. The session events
 * must be passed in, because after a successful send further completions are ignored until a
 * running, error or idle event arrives.
 */
import { CoworkSessionStatus, CoworkSteerRejectReason, CoworkSteerStatus } from '@shared/cowork/enums';
import type { CoworkContinueRequest } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { t } from '@window/services/i18n';
import { type CoworkPendingSteer, coworkSlice } from '@window/state/cowork';
import type { store } from '@window/state/store';
import type { LogLevel } from '../../log';
import { describePayloadFailure, prepareCoworkPromptPayload } from '../payload';
import { buildCoworkContinuationSystemPrompt } from './systemPrompt';

const { updateSteerStatus, removePendingSteer, removeRejectedSteer } = coworkSlice.actions;

/**
 * The values tell the log what caused a send. They do not change how an item is chosen or sent.
 */
export const CoworkQueuedFollowUpTrigger = {
  Completed: 'completed',
  Interrupted: 'interrupted',
  IdleClick: 'idle_click',
} as const;
export type CoworkQueuedFollowUpTrigger =
  (typeof CoworkQueuedFollowUpTrigger)[keyof typeof CoworkQueuedFollowUpTrigger];

export interface FollowUpDependencies {
  getState: typeof store.getState;
  dispatch: typeof store.dispatch;
  /**
   * False means that the turn was refused, which rejects the item as RuntimeRejected. A thrown
   * error rejects it as Unknown, with the text of the error.
   */
  continueSession(request: CoworkContinueRequest): Promise<boolean>;
  stopSession(sessionId: string): Promise<boolean>;
  log(level: LogLevel, message: string, error?: unknown): void;
  /**
   * Defaults to prepareCoworkPromptPayload when left out.
   */
  preparePromptPayload?: typeof prepareCoworkPromptPayload;
}

/** What one call is doing for a session. Deleting the session cancels it. */
interface Operation {
  steerId: string;
  cancelled: boolean;
}

/** The item with the requested id, else the next one. */
export function selectQueuedFollowUp(
  queue: readonly CoworkPendingSteer[],
  requestedId?: string | null,
): CoworkPendingSteer | undefined {
  // An id that is no longer queued gives undefined, not the next item. For a queue of a and b, no
  // id gives a, "b" gives b and "x" gives undefined.
  return requestedId == null ? queue[0] : queue.find(({ id }) => id === requestedId);
}

/**
 * Sends what the user wrote while a turn was running: one item after each completed turn, or the one picked, for which
 * a running turn is stopped. At most one item of a session is on its way at any time.
 */
export class CoworkQueuedFollowUpCoordinator {
  /**
   * Holds an entry from the choice of an item until its send has ended. submit checks and fills it
   * without an await in between, so two calls cannot both get through.
   */
  private readonly inFlightBySessionId = new Map<string, Operation>();
  /**
   * Holds an entry from before the stop until the picked item's submit has ended. Meanwhile the
   * completion of the stopped turn must not send the head of the queue. submit does not check this
   * map, since the interrupt itself calls it.
   */
  private readonly interruptingBySessionId = new Map<string, Operation>();
  /**
   * Sessions whose queued turn was sent but has not started yet. A completion event still belongs to the turn before
   * it.
   */
  private readonly startingQueuedTurnSessionIds = new Set<string>();

  constructor(private readonly deps: FollowUpDependencies) {}

  handleSessionRunning(sessionId: string): void {
    // From here on, a completion belongs to the queued turn and may send the next item.
    if (this.startingQueuedTurnSessionIds.delete(sessionId)) {
      this.log(`queued follow-up turn entered running state; session=${sessionId}.`);
    }
  }

  handleSessionCompleted(sessionId: string): void {
    if (this.interruptingBySessionId.has(sessionId)) {
      this.log(`ignored completion while a queued follow-up interrupt is pending; session=${sessionId}.`);
      return;
    }
    if (this.startingQueuedTurnSessionIds.has(sessionId)) {
      this.log(`ignored stale completion while a queued follow-up turn is starting; session=${sessionId}.`);
      return;
    }
    // Not awaited: submit turns an error of the send into a rejected item and a log entry.
    void this.submit(sessionId, undefined, CoworkQueuedFollowUpTrigger.Completed);
  }

  handleSessionError(sessionId: string): void {
    // The turn will not report running any more, so the mark goes, or later completions would be
    // ignored. Nothing is sent from here; the queue waits for a completion or a pick.
    this.startingQueuedTurnSessionIds.delete(sessionId);
  }

  handleSessionIdle(sessionId: string): void {
    this.startingQueuedTurnSessionIds.delete(sessionId);
  }

  /** The session was deleted. */
  clearSession(sessionId: string): void {
    for (const operations of [this.inFlightBySessionId, this.interruptingBySessionId]) {
      const operation = operations.get(sessionId);
      // The running call holds this same object and reads the flag after its awaits. Deleting the
      // entry alone would not stop it.
      if (operation) operation.cancelled = true;
      operations.delete(sessionId);
    }
    this.startingQueuedTurnSessionIds.delete(sessionId);
  }

  async submitSelected(sessionId: string, steerId: string): Promise<boolean> {
    // An unknown status counts as not running here, so the item is sent without a stop.
    if (this.getSessionStatus(sessionId) !== CoworkSessionStatus.Running) {
      return this.submit(sessionId, steerId, CoworkQueuedFollowUpTrigger.IdleClick);
    }
    this.log(`rerouted queued follow-up click through active-turn interruption; session=${sessionId}; id=${steerId}.`);
    return this.interruptAndSubmit(sessionId, steerId);
  }

  async interruptAndSubmit(sessionId: string, steerId: string): Promise<boolean> {
    const item = `session=${sessionId}; id=${steerId}`;
    const status = this.getSessionStatus(sessionId);
    // Only a known status other than running skips the stop. With an unknown one the turn is
    // stopped first.
    if (status && status !== CoworkSessionStatus.Running) {
      this.log(
        `submitted queued follow-up without interruption because the session is no longer running; ${item}; status=${status}.`,
      );
      return this.submit(sessionId, steerId, CoworkQueuedFollowUpTrigger.IdleClick);
    }
    if (this.interruptingBySessionId.has(sessionId) || this.inFlightBySessionId.has(sessionId)) {
      this.log(`ignored duplicate queued follow-up interrupt; ${item}.`);
      return false;
    }
    // Checked before the stop, so that a running turn is not ended for an item that is gone.
    // submit looks again afterwards, as the queue can change during the stop.
    if (!selectQueuedFollowUp(this.queueOf(sessionId), steerId)) {
      this.deps.log('warn', `ignored queued follow-up interrupt because the item is missing; ${item}.`);
      return false;
    }

    const operation = begin(this.interruptingBySessionId, sessionId, steerId);
    try {
      const stopped = await this.deps.stopSession(sessionId);
      // After a failed stop the item stays queued. After a deletion there is no session left to
      // send to.
      if (!stopped || operation.cancelled) return false;
      // The await keeps the interrupt registered until the submit has ended; without it, finally
      // would run as soon as the promise was returned.
      return await this.submit(sessionId, steerId, CoworkQueuedFollowUpTrigger.Interrupted);
    } catch (error) {
      this.deps.log('error', `failed to interrupt the active turn for a queued follow-up; ${item}.`, error);
      return false;
    } finally {
      end(this.interruptingBySessionId, sessionId, operation);
    }
  }

  async submit(
    sessionId: string,
    requestedId: string | undefined,
    trigger: CoworkQueuedFollowUpTrigger,
  ): Promise<boolean> {
    // Everything from this check to begin runs in one go. An await in between would let a second
    // completion pick the same item.
    const active = this.inFlightBySessionId.get(sessionId);
    if (active) {
      this.log(
        `ignored queued follow-up submit because another item is in flight; session=${sessionId}; activeId=${active.steerId}.`,
      );
      return false;
    }
    const steer = selectQueuedFollowUp(this.queueOf(sessionId), requestedId);
    if (!steer) {
      // Without an id an empty queue is the normal end of a turn and is not worth a warning. With
      // an id, the item was expected to be there.
      if (requestedId !== undefined) {
        this.deps.log(
          'warn',
          `ignored queued follow-up submit because the item is missing; session=${sessionId}; id=${requestedId}; trigger=${trigger}.`,
        );
      }
      return false;
    }

    const operation = begin(this.inFlightBySessionId, sessionId, steer.id);
    try {
      // Awaited so that a rejected promise reaches the catch below and the entry is held until the
      // send is over.
      return await this.send(steer, operation, trigger);
    } catch (error) {
      // The error may have come after the mark was set. If it stayed, the completions that follow
      // would be taken for stale ones and the queue would stand still.
      this.startingQueuedTurnSessionIds.delete(sessionId);
      this.deps.log('error', `failed to submit queued follow-up; ${describe(steer)}; trigger=${trigger}.`, error);
      this.reject(steer, errorText(error, t('coworkSteerRejected')), CoworkSteerRejectReason.Unknown);
      return false;
    } finally {
      end(this.inFlightBySessionId, sessionId, operation);
    }
  }

  getSessionStatus(sessionId: string): CoworkSessionStatus | undefined {
    const { currentSession, sessions } = this.deps.getState().cowork;
    // The open session is asked first, then the list. A session found in neither has no status.
    if (currentSession?.id === sessionId) return currentSession.status;
    return sessions.find(({ id }) => id === sessionId)?.status;
  }

  private async send(
    steer: CoworkPendingSteer,
    operation: Operation,
    trigger: CoworkQueuedFollowUpTrigger,
  ): Promise<boolean> {
    const { sessionId, attachments = [] } = steer;
    this.log(`preparing queued follow-up; ${describe(steer)}; trigger=${trigger}; attachments=${attachments.length}.`);
    const { preparePromptPayload = prepareCoworkPromptPayload } = this.deps;
    const prepared = await preparePromptPayload({
      basePrompt: steer.text,
      attachments,
      selectedTextSnippets: steer.selectedTextSnippets ?? [],
      modelSupportsImage: steer.modelSupportsImage === true,
      fileLabel: t('inputFileLabel'),
      folderLabel: t('inputFolderLabel'),
      readFileAsDataUrl: path => this.readAgain(steer, path),
    });
    // Deleting the session sets this flag while the payload is prepared. It is checked before
    // anything is dispatched, so no rejection is stored for a deleted session.
    if (operation.cancelled) {
      this.log(`cancelled queued follow-up because its session was cleared during preparation; ${describe(steer)}.`);
      return false;
    }
    if (!prepared.success) {
      this.reject(steer, describePayloadFailure(prepared.failure), CoworkSteerRejectReason.Unknown);
      this.deps.log(
        'warn',
        `rejected queued follow-up during payload preparation; ${describe(steer)}; code=${prepared.failure.code}.`,
      );
      return false;
    }
    // The flag above covers only the session. An item that the user took back shows only in the
    // queue, which is therefore read afresh.
    if (!selectQueuedFollowUp(this.queueOf(sessionId), steer.id)) {
      this.deps.log(
        'warn',
        `cancelled queued follow-up submit because the item was removed during preparation; ${describe(steer)}.`,
      );
      return false;
    }

    const { finalPrompt, ...payload } = prepared.payload;
    // Marked before the request, because the running event can arrive before the answer does. Set
    // afterwards, the mark would stay behind and block the next completions.
    this.startingQueuedTurnSessionIds.add(sessionId);
    // The choices stored with the item are sent, not those now in the draft. Only the general
    // system prompt is read from the current config. Fields written after the payload win over
    // fields of the same name in it.
    const accepted = await this.deps.continueSession({
      sessionId,
      prompt: finalPrompt,
      ...payload,
      systemPrompt: buildCoworkContinuationSystemPrompt(
        steer.skillPrompt,
        this.deps.getState().cowork.config.systemPrompt,
      ),
      codingOptimized: steer.codingOptimized,
      activeSkillIds: steer.activeSkillIds,
      runtimeSkillIds: steer.runtimeSkillIds,
      kitIds: steer.kitIds,
      kitReferences: steer.kitReferences,
      resolvedKitCapabilities: steer.resolvedKitCapabilities,
      mediaSelection: steer.mediaSelection,
      browserAnnotations: steer.browserAnnotations,
    });
    if (operation.cancelled || !accepted) this.startingQueuedTurnSessionIds.delete(sessionId);
    // Comes before the check for a refusal, so that a session deleted during the request gets no
    // rejected item.
    if (operation.cancelled) return false;
    if (!accepted) {
      this.reject(steer, t('coworkSteerRejected'), CoworkSteerRejectReason.RuntimeRejected);
      return false;
    }
    // The item leaves the queue only once the turn is accepted. Until then it stays visible, and
    // the in-flight entry keeps it from being sent twice.
    this.deps.dispatch(removePendingSteer({ sessionId, steerId: steer.id }));
    // The previous turn may have rejected it as steering input in the meantime.
    this.deps.dispatch(removeRejectedSteer({ sessionId, steerId: steer.id }));
    this.log(`submitted queued follow-up; ${describe(steer)}; trigger=${trigger}.`);
    return true;
  }

  /** The queue stores only paths of pictures, so their data is read here. */
  private async readAgain(steer: CoworkPendingSteer, path: string) {
    try {
      const answer = await window.desktopBridge.dialog.readFileAsDataUrl(path);
      if (!answer.success || !answer.dataUrl) {
        this.deps.log('warn', `could not rehydrate queued image attachment; ${describe(steer)}; path=${path}.`);
      }
      return answer;
    } catch (error) {
      this.deps.log('warn', `queued image attachment rehydration failed; ${describe(steer)}; path=${path}.`, error);
      // Passed on after logging, so that the payload preparation, not this method, decides what an
      // unreadable picture means.
      throw error;
    }
  }

  private reject({ sessionId, id }: CoworkPendingSteer, error: string, reason: CoworkSteerRejectReason): void {
    const status = CoworkSteerStatus.Rejected;
    this.deps.dispatch(updateSteerStatus({ sessionId, steerId: id, status, error, reason }));
  }

  private queueOf(sessionId: string): readonly CoworkPendingSteer[] {
    return this.deps.getState().cowork.pendingSteers[sessionId] ?? [];
  }

  private log(message: string): void {
    this.deps.log('debug', message);
  }
}

const describe = ({ sessionId, id }: CoworkPendingSteer) => `session=${sessionId}; id=${id}`;

/**
 * Overwrites an existing entry, so callers check the map first. The returned object is the one in
 * the map, which is how clearSession can cancel a call that is under way.
 */
function begin(operations: Map<string, Operation>, sessionId: string, steerId: string): Operation {
  const operation: Operation = { steerId, cancelled: false };
  operations.set(sessionId, operation);
  return operation;
}

/** A newer call may have registered its own operation since. */
function end(operations: Map<string, Operation>, sessionId: string, operation: Operation): void {
  // Example: clearSession drops the first operation and a new submit registers a second. When the
  // first one ends, it finds the second here and leaves it in place.
  if (operations.get(sessionId) === operation) operations.delete(sessionId);
}
