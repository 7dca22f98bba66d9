import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelThinkingLevel } from '@shared/providers/thinkingProfiles';
import { type ImageBlock, RunStatus } from '@shared/runtime';
import { type AgentSettings, absolute, agentSettings } from '../config/agent';
import { log, reasonOf } from '../log';
import { findModel, type Model } from '../models/catalog';
import { ModelFailure } from '../models/failure';
import { thinkingLevelFor } from '../models/thinking';
import type { Services } from '../services';
import { PRIVATE_DIR, PRIVATE_FILE } from '../sessions/files';
import { publicMessage, type StoredAssistantMessage, toolCallsOf, userMessage } from '../sessions/message';
import type { Transcript } from '../sessions/transcript';
import type { Tool } from '../tools/types';
import { askModel } from './askModel';
import { RunEvents } from './events';
import { type Run, StopCause } from './Run';
import { systemPrompt } from './systemPrompt';
import { runToolCalls } from './toolCalls';

/** Everything that the steps of one run work with. */
export interface Scene {
  run: Run;
  services: Services;
  events: RunEvents;
  transcript: Transcript;
  agent: AgentSettings;
  cwd: string;
  model: Model;
  level: ModelThinkingLevel;
  system: string;
  tools: readonly Tool[];
}

/** The road of one run, from the user's message to its last event. */
export async function executeRun(run: Run, services: Services): Promise<void> {
  const events = new RunEvents(services.raise, run.id, run.sessionKey);
  const timeLimit = startTimeLimit(run);
  try {
    begin(run, services, events);
    const scene = await prepare(run, services, events);
    const answer = await converse(scene);
    end(run, services, events, { status: RunStatus.Done, chat: { state: 'final', message: publicMessage(answer) } });
  } catch (error) {
    end(run, services, events, outcomeOf(error, run));
  } finally {
    clearTimeout(timeLimit);
  }
}

function startTimeLimit(run: Run): NodeJS.Timeout | undefined {
  const seconds = run.config.agents?.defaults?.timeoutSeconds;
  return seconds ? setTimeout(() => run.stop(StopCause.TimeLimit), seconds * 1_000) : undefined;
}

function begin(run: Run, services: Services, events: RunEvents): void {
  run.stopped.throwIfAborted();
  run.state = 'running';
  const { sessionKey, request } = run;
  try {
    services.sessions.transcript(sessionKey).append(userMessage(request.message, storeImages(run, services)));
    services.sessions.change(sessionKey, { status: RunStatus.Running, updatedAt: Date.now() });
  } catch (error) {
    run.begun.fail(error as Error);
    throw error;
  }
  run.begun.settle();
  services.raise('sessions.changed', { sessionKey, phase: 'start', runId: run.id, status: RunStatus.Running });
  events.lifecycle('start');
}

function storeImages({ id, sessionKey, request }: Run, { sessions }: Services): ImageBlock[] {
  const dir = sessions.mediaDir(sessionKey);
  return (request.attachments ?? []).map(({ name, mimeType, data }, at) => {
    mkdirSync(dir, { recursive: true, mode: PRIVATE_DIR });
    const path = join(dir, `${id.replace(/[^\w-]/g, '').slice(0, 64)}-${at}.${mimeType.replace(/.*\/|\W.*/g, '')}`);
    writeFileSync(path, Buffer.from(data, 'base64'), { mode: PRIVATE_FILE });
    return { type: 'image', name, mimeType, path };
  });
}

async function prepare(run: Run, services: Services, events: RunEvents): Promise<Scene> {
  const { config, sessionKey, agentId, request } = run;
  const { sessions, stateDir } = services;
  const entry = sessions.find(sessionKey)!;
  const agent = agentSettings(config, agentId, stateDir);
  const chosen = entry.modelOverride ? `${entry.providerOverride}/${entry.modelOverride}` : agent.model;
  if (!chosen) throw new Error('No model is configured.');
  const model = findModel(config, chosen);
  const { provider, id } = model;
  sessions.change(sessionKey, { modelProvider: provider, model: id, contextTokens: model.contextWindow });

  const cwd = request.cwd ? absolute(request.cwd) : agent.cwd;
  mkdirSync(agent.workspace, { recursive: true });
  const toolbox = await services.toolbox();
  const tools = await toolbox.toolsFor({
    sessionKey,
    agentId,
    config,
    execSecurity: () => sessions.find(sessionKey)?.execSecurity,
  });
  events.showsThinking = entry.reasoningLevel !== 'off';
  return {
    run,
    services,
    events,
    transcript: sessions.transcript(sessionKey),
    agent,
    cwd,
    model,
    level: thinkingLevelFor(model, entry.thinkingLevel),
    system: await systemPrompt({ agent, cwd }),
    tools,
  };
}

/** Asks the model and does what it wants, until it has nothing left to do. */
async function converse(scene: Scene): Promise<StoredAssistantMessage> {
  const { run, transcript } = scene;
  for (;;) {
    for (const steer of run.takeSteers()) transcript.append(userMessage(steer));
    const answer = await askModel(scene);
    transcript.append(answer.message);
    if (toolCallsOf(answer.message).length > 0) await runToolCalls(scene, answer);
    else if (!run.hasSteers) return answer.message;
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
  const errorMessage = reasonOf(error);
  const metadata = error instanceof ModelFailure ? error.metadata : {};
  return { status: RunStatus.Failed, chat: { state: 'error', errorMessage, ...metadata } };
}

function end(run: Run, { sessions, raise }: Services, events: RunEvents, { status, chat }: Outcome): void {
  const { sessionKey } = run;
  run.state = 'ended';
  run.begun.settle();
  try {
    sessions
      .transcript(sessionKey)
      .closeCalls(`This call was not finished: the run ended (${chat.stopReason ?? status}).`);
    sessions.change(sessionKey, { status, updatedAt: Date.now() });
  } catch (error) {
    log('run', `the end of a run could not be written: ${reasonOf(error)}`);
  }
  events.chat(chat);
  events.lifecycle('end');
  const phase = status === RunStatus.Failed ? 'error' : 'end';
  raise('sessions.changed', { sessionKey, phase, runId: run.id, status });
}
