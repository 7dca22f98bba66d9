import { TurnFailed } from '@main/cowork';
import { ContinuityCapsuleSource, CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkGoal } from '@shared/cowork/records';
import { addRow } from '../messages/rows';
import { toError } from '../run/endTurn';
import { runTurn } from '../run/runTurn';
import { emit, guarded, memoryOf, type Turns } from '../turns';
import {
  buildGoalMetadata,
  formatGoalContinuationPrompt,
  formatGoalResumeContinuationPrompt,
  isGoalBootstrap,
  type OpenClawGoalCommand,
  parseOpenClawGoalCommand,
} from './command';
import { changeGoal } from './goal';

/** A turn that pursues the goal once the running turn has completed. */
export interface PendingGoalContinuation {
  prompt: string;
  skipInitialUserMessage: boolean;
  systemPrompt?: string;
}

/** Runs a "/goal" command of the user. The agent gets to work on a goal that was set or resumed. */
export async function runGoalCommand(
  turns: Turns,
  sessionId: string,
  text: string,
  systemPrompt?: string,
): Promise<CoworkGoal | null> {
  const command = parseOpenClawGoalCommand(text);
  if (!command) throw new Error('Invalid goal command.');
  const session = turns.store.getSession(sessionId, 0);
  if (!session) throw new Error(`Session ${sessionId} not found`);
  await turns.link.ensureGatewayClientReady();
  const goal = await changeGoal(turns, session, command);
  const isBootstrap = isGoalBootstrap(command);
  if (isBootstrap) showObjective(turns, sessionId, command);

  const memory = memoryOf(turns, sessionId);
  memory.goalContinuation = undefined;
  const prompt = promptAfter(command, goal);
  if (!prompt) return goal;
  const continuation = { prompt, skipInitialUserMessage: isBootstrap, systemPrompt };
  if (turns.lines.has(sessionId)) memory.goalContinuation = continuation;
  else continueWith(turns, sessionId, continuation);
  return goal;
}

/** Shows the objective as a message of the user. */
function showObjective(turns: Turns, sessionId: string, command: OpenClawGoalCommand): void {
  const { id } = addRow(turns, sessionId, CoworkMessageType.User, command.text, buildGoalMetadata(command));
  turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.UserMessage, { sourceMessageId: id });
}

function promptAfter(command: OpenClawGoalCommand, goal: CoworkGoal | null): string {
  if (command.action === 'resume') return formatGoalResumeContinuationPrompt(command.text);
  return isGoalBootstrap(command) ? formatGoalContinuationPrompt(goal?.objective ?? command.text) : '';
}

/** Called after the end of a turn. A goal is not pursued any further after a stop or a failure. */
export function turnEndedForGoal(turns: Turns, sessionId: string, status: CoworkSessionStatus): void {
  const memory = turns.sessions.get(sessionId);
  if (!memory?.goalContinuation) return;
  if (status !== CoworkSessionStatus.Completed) {
    memory.goalContinuation = undefined;
    return;
  }
  // The turn is still being cleaned up.
  setTimeout(() => guarded('the continuation of a goal', () => startPendingGoalContinuation(turns, sessionId)));
}

function startPendingGoalContinuation(turns: Turns, sessionId: string): void {
  const memory = turns.sessions.get(sessionId);
  // If another turn has begun meanwhile, its end comes here again.
  if (!memory?.goalContinuation || turns.lines.has(sessionId)) return;
  const continuation = memory.goalContinuation;
  memory.goalContinuation = undefined;
  continueWith(turns, sessionId, continuation);
}

function continueWith(turns: Turns, sessionId: string, { prompt, ...options }: PendingGoalContinuation): void {
  runTurn(turns, sessionId, prompt, options).catch(thrown => {
    console.error(`[OpenClawRuntime] a goal could not be pursued in session ${sessionId}:`, thrown);
    // A turn that has begun reports its failure itself.
    if (thrown instanceof TurnFailed) return;
    turns.throttle.writeStatus(sessionId, CoworkSessionStatus.Error);
    emit(turns.events, 'error', sessionId, toError(thrown).message);
  });
}
