import { errorText } from '@shared/errorText';
import { FailoverReason, type OpenClawConfig, RunStatus } from '@shared/runtime';
import { Helpers } from '../helpers/Helpers';
import { reportOf, unaskedReports } from '../helpers/words';
import { log } from '../log';
import { ModelFailure } from '../models/failure';
import type { Services } from '../services';
import {
  hiddenMessage,
  publicMessage,
  type StoredAssistantMessage,
  textOf,
  toolCallsOf,
  userMessage,
} from '../sessions/message';
import { agentIdOf } from '../sessions/sessions';
import { requestedSkillsNote } from '../skills';
import { askModel } from './askModel';
import { cutToRoom, Room } from './context/Room';
import { RunEvents } from './events';
import { storeImage } from './images';
import { ReasonsToGoOn } from './ReasonsToGoOn';
import { type Run, StopCause } from './Run';
import type { Runs } from './Runs';
import { type RunScene, setScene } from './scene';
import { runToolCalls } from './toolCalls';

/** Executes a run, from the user's message to the last event. */
export async function executeRun(run: Run, services: Services, runs: Runs): Promise<void> {
  const events = new RunEvents(services.raise, run.id, run.sessionKey);
  // Only a helper that is another agent has a task of its own, where its answer is seen as it grows.
  events.isWatched = !run.helping || agentIdOf(run.taskKey) !== run.agentId;
  const helpers = new Helpers(run, services, runs);
  // A change of the configuration does not affect runs that have started.
  const config = services.config.current;
  const timeLimit = startTimeLimit(run, config);
  let outcome: Outcome;
  try {
    begin(run, services, events);
    const scene = await prepare(run, services, config, events, helpers);
    const answer = await converse(scene);
    outcome = { status: RunStatus.Done, chat: { state: 'final', message: publicMessage(answer) } };
  } catch (error) {
    outcome = outcomeOf(error, run);
  }
  clearTimeout(timeLimit);
  // Their results would reach nobody.
  if (helpers.atWork.length > 0) await helpers.stop();
  if (run.helping) (await services.toolbox()).handOver(run.sessionKey, run.taskKey);
  end(run, services, events, outcome);
}

function startTimeLimit(run: Run, config: OpenClawConfig): NodeJS.Timeout | undefined {
  const seconds = run.errand?.timeoutSeconds ?? config.agents?.defaults?.timeoutSeconds;
  return seconds ? setTimeout(() => run.stop(StopCause.TimeLimit), seconds * 1_000) : undefined;
}

/** Writes the user's message. After that, the request counts as accepted. */
function begin(run: Run, { sessions, raise }: Services, events: RunEvents): void {
  run.stopped.throwIfAborted();
  run.state = 'running';
  const { sessionKey, request } = run;
  try {
    // First, because a new session would otherwise be stored twice.
    sessions.change(sessionKey, { status: RunStatus.Running, updatedAt: Date.now() });
    const images = (request.attachments ?? []).map(({ name, mimeType, data }) =>
      storeImage(sessions.mediaDir(sessionKey), name, mimeType, Buffer.from(data, 'base64')),
    );
    const transcript = sessions.transcript(sessionKey);
    // Calls are still open if the disk was full at the end of the last run.
    transcript.closeCalls('Not finished: the run was ended.');
    // Written last, so that a failing request leaves no message behind.
    transcript.append(userMessage(request.message, images));
    // The images are in files now. Free the memory, because runs are remembered for a long time.
    delete request.attachments;
  } catch (error) {
    run.begun.fail(error as Error);
    throw error;
  }
  run.begun.settle();
  raise('sessions.changed', { sessionKey, phase: 'start', runId: run.id, status: RunStatus.Running });
  events.lifecycle('start');
}

async function prepare(
  run: Run,
  services: Services,
  config: OpenClawConfig,
  events: RunEvents,
  helpers: Helpers,
): Promise<RunScene> {
  const { sessionKey, request } = run;
  const scene = await setScene(services, config, sessionKey, {
    cwd: request.cwd,
    helping: run.helping !== undefined,
    unwatched: run.errand !== undefined,
  });
  if (run.errand) scene.transcript.append(hiddenMessage(run.errand.note));
  const note = await requestedSkillsNote(config, request.skillIds ?? []);
  if (note) scene.transcript.append(hiddenMessage(note));
  const { provider, id, contextWindow } = scene.model;
  // Saved together with the end of the run, because a separate write would only cost time.
  const entry = services.sessions.find(sessionKey)!;
  Object.assign(entry, { modelProvider: provider, model: id, contextTokens: contextWindow });
  events.showsThinking = entry.reasoningLevel !== 'off';
  return { ...scene, run, events, helpers };
}

/** Alternates between model calls and tools until the model has finished. */
async function converse(scene: RunScene): Promise<StoredAssistantMessage> {
  const { run, transcript, events, helpers } = scene;
  const room = new Room(scene);
  const reasons = new ReasonsToGoOn(scene);
  for (;;) {
    for (const steer of run.takeSteers()) transcript.append(userMessage(steer));
    hearHelpers(scene);
    await room.make();
    events.nextCall();
    const answer = await room.askAgainWhenFull(() => askModel(scene));
    transcript.append(answer.message);
    count(scene, answer.message);
    if (toolCallsOf(answer.message).length > 0) {
      await runToolCalls(scene, answer);
      continue;
    }
    const more = reasons.next(answer.message);
    if (more) transcript.append(hiddenMessage(more));
    else if (!run.hasSteers && !(await helpers.bringNews())) return answer.message;
  }
}

/** Adds the helpers' new results to the conversation. */
function hearHelpers(scene: RunScene): void {
  const { helpers, transcript } = scene;
  const { unheard } = helpers;
  if (unheard.length === 0) return;
  const reports = unheard.map(key => reportOf(helpers, key));
  transcript.append(hiddenMessage(cutToRoom(scene, unaskedReports(reports))));
  helpers.heard(unheard);
}

/** Only saved at once if there is a goal, otherwise with the end of the run. */
function count({ services: { sessions }, sessionKey }: RunScene, { usage }: StoredAssistantMessage): void {
  const entry = sessions.find(sessionKey);
  if (!usage || !entry) return;
  entry.totalTokens = usage.totalTokens;
  const { goal } = entry;
  if (goal?.status !== 'active') return;
  sessions.change(sessionKey, { goal: { ...goal, tokensUsed: goal.tokensUsed + usage.totalTokens } });
}

interface Outcome {
  status: RunStatus;
  chat: Parameters<RunEvents['chat']>[0];
}

function outcomeOf(error: unknown, run: Run): Outcome {
  if (run.stopped.aborted) {
    const cause = run.stopped.reason as StopCause;
    const status = cause === StopCause.TimeLimit ? RunStatus.Timeout : RunStatus.Killed;
    return { status, chat: { state: 'aborted', stopReason: cause } };
  }
  const metadata = error instanceof ModelFailure ? error.metadata : {};
  return { status: RunStatus.Failed, chat: { state: 'error', ...metadata, errorMessage: errorText(error) } };
}

function end(run: Run, { sessions, raise }: Services, events: RunEvents, { status, chat }: Outcome): void {
  const { sessionKey } = run;
  run.state = 'ended';
  run.outcome = { status, answer: chat.message && textOf(chat.message), error: chat.errorMessage };
  run.begun.settle();
  try {
    const { goal, helper } = sessions.find(sessionKey) ?? {};
    const outOfQuota = chat.failoverReason === FailoverReason.Billing && goal?.status === 'active';
    const limited = outOfQuota && { goal: { ...goal, status: 'usage_limited' as const, usageLimitedAt: Date.now() } };
    const failed = run.helping && helper && { helper: { ...helper, failure: chat.errorMessage ?? helper.failure } };
    sessions.change(sessionKey, { status, updatedAt: Date.now(), ...limited, ...failed });
    const transcript = sessions.transcript(sessionKey);
    transcript.closeCalls(`Not finished: the run was ended (${chat.stopReason ?? status}).`);
    // Too late for this run, so the next one will see it.
    for (const steer of run.takeSteers()) transcript.append(userMessage(steer));
  } catch (error) {
    log('run', `the end of a run could not be written: ${errorText(error)}`);
  }
  log('run', `${run.id} ${status}${chat.failoverReason ? ` (${chat.failoverReason})` : ''}`);
  events.chat(chat);
  events.lifecycle('end');
  const phase = status === RunStatus.Failed ? 'error' : 'end';
  raise('sessions.changed', { sessionKey, phase, runId: run.id, status });
}
