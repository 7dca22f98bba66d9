/*
 * Gives the text with which the model is asked to go on, or undefined to let the run end. A cut
 * answer comes first, then active helpers, then the session's goal. Both counters last as long as
 * the object.
 */
import { RuntimeTool } from '@shared/runtime';
import { StopReason } from '../models/call';
import type { StoredAssistantMessage } from '../sessions/message';
import { goOnWith, MAX_CONTINUATIONS } from './goals';
import type { RunScene } from './scene';

const MAX_CUT_ANSWERS = 3;
const CONTINUE_CUT =
  'Your answer was cut at the output limit. Go on exactly where it stopped, without repeating anything.';

/** Decides whether a run continues after the model has ended its answer. */
export class ReasonsToGoOn {
  private cuts = 0;
  private continuations = 0;

  constructor(private readonly scene: RunScene) {}

  next(answer: StoredAssistantMessage): string | undefined {
    // The count rises only for cut answers and is not reset by a complete one. Cuts 1 to 3 are
    // continued; the fourth falls through to the checks below, so an active goal can still
    // continue the run.
    if (answer.stopReason === StopReason.Length && this.cuts++ < MAX_CUT_ANSWERS) return CONTINUE_CUT;
    const { services, sessionKey, tools, run, helpers } = this.scene;
    // Wait for the helpers' results first.
    if (helpers.atWork.length > 0) return undefined;
    const goal = services.sessions.find(sessionKey)?.goal;
    const pursued = goal?.status === 'active' && tools.some(tool => tool.name === RuntimeTool.Goal);
    // A read-only run can't reach a goal.
    if (!pursued || run.request.readOnly || this.continuations >= MAX_CONTINUATIONS) return undefined;
    this.continuations++;
    const continuationTurns = (goal.continuationTurns ?? 0) + 1;
    services.sessions.change(sessionKey, { goal: { ...goal, continuationTurns, updatedAt: Date.now() } });
    return goOnWith(goal);
  }
}
