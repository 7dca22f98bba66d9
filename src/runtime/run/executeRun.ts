import { CompactionReason, FailoverReason, type OpenClawConfig, parseConfigSize, RunStatus } from '@shared/runtime';
import { log, reasonOf } from '../log';
import { StopReason } from '../models/call';
import { ModelFailure } from '../models/failure';
import type { Services } from '../services';
import {
  hiddenMessage,
  publicMessage,
  type StoredAssistantMessage,
  toolCallsOf,
  userMessage,
} from '../sessions/message';
import { requestedSkillsNote } from '../skills';
import { askModel } from './askModel';
import { compact, keptByCompaction, overflow } from './compaction';
import { requestTokens } from './conversation';
import { RunEvents } from './events';
import { CONTINUE_GOAL, MAX_CONTINUATIONS } from './goals';
import { storeImage } from './images';
import { type Run, StopCause } from './Run';
import { type Scene, setScene } from './scene';
import { runToolCalls } from './toolCalls';

/** Everything that the steps of one run work with. */
export interface RunScene extends Scene {
  run: Run;
  events: RunEvents;
}

/** The road of one run, from the user's message to its last event. */
export async function executeRun(run: Run, services: Services): Promise<void> {
  const events = new RunEvents(services.raise, run.id, run.sessionKey);
  // A run keeps the configuration it begins with.
  const config = services.config.current;
  const timeLimit = startTimeLimit(run, config);
  try {
    begin(run, services, events);
    const scene = await prepare(run, services, config, events);
    const answer = await converse(scene);
    end(run, services, events, { status: RunStatus.Done, chat: { state: 'final', message: publicMessage(answer) } });
  } catch (error) {
    end(run, services, events, outcomeOf(error, run));
  } finally {
    clearTimeout(timeLimit);
  }
}

function startTimeLimit(run: Run, config: OpenClawConfig): NodeJS.Timeout | undefined {
  const seconds = config.agents?.defaults?.timeoutSeconds;
  return seconds ? setTimeout(() => run.stop(StopCause.TimeLimit), seconds * 1_000) : undefined;
}

/** The user's message is the run's first deed: once it is written, the request is taken. */
function begin(run: Run, { sessions, raise }: Services, events: RunEvents): void {
  run.stopped.throwIfAborted();
  run.state = 'running';
  const { sessionKey, request } = run;
  try {
    const images = (request.attachments ?? []).map(({ name, mimeType, data }) =>
      storeImage(sessions.mediaDir(sessionKey), name, mimeType, Buffer.from(data, 'base64')),
    );
    sessions.transcript(sessionKey).append(userMessage(request.message, images));
    sessions.change(sessionKey, { status: RunStatus.Running, updatedAt: Date.now() });
  } catch (error) {
    run.begun.fail(error as Error);
    throw error;
  }
  run.begun.settle();
  raise('sessions.changed', { sessionKey, phase: 'start', runId: run.id, status: RunStatus.Running });
  events.lifecycle('start');
}

async function prepare(run: Run, services: Services, config: OpenClawConfig, events: RunEvents): Promise<RunScene> {
  const { sessionKey, request } = run;
  const scene = await setScene(services, config, sessionKey, request.cwd);
  const note = await requestedSkillsNote(config, request.skillIds ?? []);
  if (note) scene.transcript.append(hiddenMessage(note));
  const { provider, id, contextWindow } = scene.model;
  // Written with the run's end: one more write for every run would only be waited for.
  const entry = services.sessions.find(sessionKey)!;
  Object.assign(entry, { modelProvider: provider, model: id, contextTokens: contextWindow });
  events.showsThinking = entry.reasoningLevel !== 'off';
  return { ...scene, run, events };
}

/** Asks the model and does what it wants, until it has nothing left to do. */
async function converse(scene: RunScene): Promise<StoredAssistantMessage> {
  const { run, transcript } = scene;
  const room = new Room(scene);
  const reasons = new ReasonsToGoOn(scene);
  for (;;) {
    for (const steer of run.takeSteers()) transcript.append(userMessage(steer));
    await room.make();
    const answer = await room.askAgainWhenFull(() => askModel(scene));
    transcript.append(answer.message);
    count(scene, answer.message);
    if (toolCallsOf(answer.message).length > 0) {
      await runToolCalls(scene, answer);
      continue;
    }
    const more = reasons.next(answer.message);
    if (more) transcript.append(hiddenMessage(more));
    else if (!run.hasSteers) return answer.message;
  }
}

/** The run's end writes the number down; only a goal's tokens are worth a write of their own. */
function count({ services: { sessions }, sessionKey }: RunScene, { usage }: StoredAssistantMessage): void {
  const entry = sessions.find(sessionKey);
  if (!usage || !entry) return;
  entry.totalTokens = usage.totalTokens;
  const { goal } = entry;
  if (goal?.status !== 'active') return;
  sessions.change(sessionKey, { goal: { ...goal, tokensUsed: goal.tokensUsed + usage.totalTokens } });
}

const MAX_CUT_ANSWERS = 3;
const CONTINUE_CUT =
  'Your answer was cut at the output limit. Go on exactly where it stopped, without repeating anything.';

/** Why a run goes on although the model has ended its answer. */
class ReasonsToGoOn {
  private cuts = 0;
  private continuations = 0;

  constructor(private readonly scene: RunScene) {}

  next(answer: StoredAssistantMessage): string | undefined {
    if (answer.stopReason === StopReason.Length && this.cuts++ < MAX_CUT_ANSWERS) return CONTINUE_CUT;
    const { services, sessionKey, tools } = this.scene;
    const goal = services.sessions.find(sessionKey)?.goal;
    const pursued = goal?.status === 'active' && tools.some(tool => tool.name === 'goal');
    if (!pursued || this.continuations >= MAX_CONTINUATIONS) return undefined;
    this.continuations++;
    const continuationTurns = (goal.continuationTurns ?? 0) + 1;
    services.sessions.change(sessionKey, { goal: { ...goal, continuationTurns, updatedAt: Date.now() } });
    return CONTINUE_GOAL;
  }
}

const FULL = 0.8;
/** Two compactions in a row that free less than this would be followed by a third, and a fourth. */
const WORTHWHILE = 0.2;

/** Keeps the conversation small enough for the model and for the disk. */
class Room {
  private idleCompactions = 0;

  constructor(private readonly scene: RunScene) {}

  async make(): Promise<void> {
    const { model, transcript, config } = this.scene;
    const maxBytes = parseConfigSize(config.agents?.defaults?.compaction?.maxActiveTranscriptBytes ?? '');
    if (requestTokens(this.scene) > model.contextWindow * FULL) await this.compact(CompactionReason.Context);
    else if (maxBytes && transcript.bytes >= maxBytes) await this.compact(CompactionReason.Transcript);
  }

  /** The provider counts better than we do: what it finds too long is shortened and asked once more. */
  async askAgainWhenFull<Result>(ask: () => Promise<Result>): Promise<Result> {
    try {
      return await ask();
    } catch (error) {
      if (!(error instanceof ModelFailure) || error.reason !== FailoverReason.ContextOverflow) throw error;
      if (!(await this.compact(CompactionReason.Overflow))) throw error;
      return await ask();
    }
  }

  private async compact(reason: CompactionReason): Promise<boolean> {
    const { scene } = this;
    const kept = keptByCompaction(scene, reason);
    if (!kept) return false;
    if (this.idleCompactions >= 2) throw overflow();
    scene.run.state = 'compacting';
    scene.events.compaction({ phase: 'start' });
    let completed = false;
    try {
      const done = await compact(scene, reason, kept, scene.run.stopped);
      completed = done.completed;
      const { tokensBefore, tokensAfter } = done.checkpoint;
      this.idleCompactions = tokensBefore - tokensAfter < tokensBefore * WORTHWHILE ? this.idleCompactions + 1 : 0;
      return true;
    } finally {
      scene.run.state = 'running';
      scene.events.compaction({ phase: 'end', completed, willRetry: false });
    }
  }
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
  return { status: RunStatus.Failed, chat: { state: 'error', ...metadata, errorMessage: reasonOf(error) } };
}

function end(run: Run, { sessions, raise }: Services, events: RunEvents, { status, chat }: Outcome): void {
  const { sessionKey } = run;
  run.state = 'ended';
  run.begun.settle();
  try {
    const transcript = sessions.transcript(sessionKey);
    transcript.closeCalls(`Not finished: the run was ended (${chat.stopReason ?? status}).`);
    // What the user added last reaches the model with the next run.
    for (const steer of run.takeSteers()) transcript.append(userMessage(steer));
    const goal = sessions.find(sessionKey)?.goal;
    const outOfQuota = chat.failoverReason === FailoverReason.Billing && goal?.status === 'active';
    const limited = outOfQuota && { goal: { ...goal, status: 'usage_limited' as const, usageLimitedAt: Date.now() } };
    sessions.change(sessionKey, { status, updatedAt: Date.now(), ...limited });
  } catch (error) {
    log('run', `the end of a run could not be written: ${reasonOf(error)}`);
  }
  log('run', `${run.id} ${status}${chat.failoverReason ? ` (${chat.failoverReason})` : ''}`);
  events.chat(chat);
  events.lifecycle('end');
  const phase = status === RunStatus.Failed ? 'error' : 'end';
  raise('sessions.changed', { sessionKey, phase, runId: run.id, status });
}
