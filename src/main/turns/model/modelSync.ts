import { OpenClawSessionReasoningLevel } from '@shared/cowork/enums';
import type { OpenClawSessionPatch } from '@shared/cowork/records';
import { isManagedSessionKey } from '@shared/cowork/sessionKeys';
import { isGatewayRequestTimeout } from '../link/rpcHealth';
import { memoryOf, type Turns } from '../turns';

export const SESSION_PATCH_TIMEOUT_MS = 10_000;
const SESSION_PATCH_SEND_TIMEOUT_MS = 10_000;
const SESSION_PATCH_SLOW_LOG_MS = 1_000;
const SESSION_MODEL_PATCH_CONFIRMED_TTL_MS = 600_000;

/** Who chose a model. A turn fails only if the user's own choice cannot be set. */
export const SessionModelPatchSource = { SessionOverride: 'session-override', AgentModel: 'agent-model' } as const;
export type SessionModelPatchSource = (typeof SessionModelPatchSource)[keyof typeof SessionModelPatchSource];

export interface SessionModelPatchState {
  sessionKey: string;
  model: string;
  source: SessionModelPatchSource;
  confirmedAt: number;
}

interface ModelForTurn {
  sessionId: string;
  sessionKey: string;
  model?: string;
  source?: SessionModelPatchSource;
  thinkingLevel?: string;
}

interface ProfiledPatch {
  sessionId: string;
  sessionKey: string;
  patch: OpenClawSessionPatch;
  /** These two are logged. */
  source: string;
  reason: string;
  timeoutMs?: number;
}

/** Returns the model that a session works with, and who chose it. */
export function chooseModel(
  turns: Turns,
  sessionId: string,
  agentId?: string,
): { model?: string; source?: SessionModelPatchSource } {
  const session = turns.store.getSession(sessionId, 0);
  const own = session?.modelOverride.trim();
  const { normalizeModelRef } = turns.services;
  if (own) return { model: normalizeModelRef(own), source: SessionModelPatchSource.SessionOverride };
  const agent = turns.store.getAgent(agentId ?? session?.agentId ?? '');
  const model = agent?.model && normalizeModelRef(agent.model);
  return model ? { model, source: SessionModelPatchSource.AgentModel } : {};
}

/** Returns an empty text if neither the session nor its agent names a model. */
export const resolveCurrentModelForSession = (turns: Turns, sessionId: string) =>
  chooseModel(turns, sessionId).model ?? '';

/** Sets the model in the runtime's session before the turn is sent. */
export async function ensureSessionModelForTurn(turns: Turns, wanted: ModelForTurn): Promise<void> {
  const { sessionId, sessionKey, model, source, thinkingLevel } = wanted;
  if (!model || !source) {
    memoryOf(turns, sessionId).modelPatch = undefined;
    if (thinkingLevel) await patchThinkingAlone(turns, wanted);
    return;
  }
  const patch = { model, ...thinkingPatch(sessionKey, thinkingLevel) };
  if (isPatchSuperfluous(turns, { ...wanted, model, source }, 'skipped')) return;
  try {
    await enqueueSessionModelPatch(turns, sessionId, async () => {
      // An earlier patch in the queue may have set the same model.
      if (isPatchSuperfluous(turns, { ...wanted, model, source }, 'skipped queued')) return;
      await requestSessionPatchWithProfile(turns, {
        sessionId,
        sessionKey,
        patch,
        source,
        reason: 'model sync before chat.send',
        timeoutMs: SESSION_PATCH_SEND_TIMEOUT_MS,
      });
      turns.rpcHealth.reset();
      rememberSessionModelPatch(turns, sessionId, sessionKey, model, source);
    });
  } catch (error) {
    turns.rpcHealth.failed('sessions.patch', error);
    console.warn('[OpenClawRuntime] failed to patch the session model before chat.send:', error);
    const wasConfirmed = getConfirmedSessionModelPatch(turns, sessionId, sessionKey, model, source) !== null;
    if (wasConfirmed && isGatewayRequestTimeout(error, 'sessions.patch')) {
      console.warn(
        `[OpenClawRuntime] continuing chat.send for session ${sessionId} after a redundant session model patch timed out.`,
      );
      return;
    }
    memoryOf(turns, sessionId).modelPatch = undefined;
    if (source === SessionModelPatchSource.SessionOverride) throw error;
  }
}

export async function requestSessionPatchWithProfile(turns: Turns, request: ProfiledPatch): Promise<unknown> {
  const { sessionId, sessionKey, patch, source, reason, timeoutMs = SESSION_PATCH_TIMEOUT_MS } = request;
  const fields = Object.entries(patch).filter(([, value]) => value !== undefined);
  const details = [
    `Session ${sessionId}.`,
    `OpenClaw key ${sessionKey}.`,
    `Reason ${reason}.`,
    `Source ${source}.`,
    `Patch fields ${fields.map(([name]) => name).join(',') || 'none'}.`,
    `Model ${patch.model || '-'}.`,
    `Timeout ${timeoutMs}ms.`,
  ];
  const startedAt = Date.now();
  console.debug('[OpenClawRuntime] sessions.patch started.', ...details);
  try {
    const client = turns.link.requireGatewayClient();
    const answer = await client.request('sessions.patch', { key: sessionKey, ...patch }, { timeoutMs });
    const elapsed = Date.now() - startedAt;
    if (elapsed >= SESSION_PATCH_SLOW_LOG_MS) {
      console.warn(`[OpenClawRuntime] sessions.patch completed slowly in ${elapsed}ms.`, ...details);
    } else {
      console.debug(`[OpenClawRuntime] sessions.patch completed in ${elapsed}ms.`, ...details);
    }
    return answer;
  } catch (error) {
    console.warn(`[OpenClawRuntime] sessions.patch failed after ${Date.now() - startedAt}ms.`, ...details, error);
    throw error;
  }
}

/** Runs the patches of one session one after another. Different sessions do not wait for each other. */
export async function enqueueSessionModelPatch<Result>(
  turns: Turns,
  sessionId: string,
  task: () => Promise<Result>,
): Promise<Result> {
  const memory = memoryOf(turns, sessionId);
  const mine = (memory.modelPatchQueue ?? Promise.resolve()).then(task);
  const settled = mine.catch(() => {});
  memory.modelPatchQueue = settled;
  try {
    return await mine;
  } finally {
    if (memory.modelPatchQueue === settled) memory.modelPatchQueue = undefined;
  }
}

export function rememberSessionModelPatch(
  turns: Turns,
  sessionId: string,
  sessionKey: string,
  model: string,
  source: SessionModelPatchSource,
): void {
  memoryOf(turns, sessionId).modelPatch = { sessionKey, model, source, confirmedAt: performance.now() };
}

function getConfirmedSessionModelPatch(
  turns: Turns,
  sessionId: string,
  sessionKey: string,
  model: string,
  source: SessionModelPatchSource,
): SessionModelPatchState | null {
  const memory = memoryOf(turns, sessionId);
  const state = memory.modelPatch;
  if (!state || state.model !== model || state.sessionKey !== sessionKey || state.source !== source) return null;
  if (performance.now() - state.confirmedAt <= SESSION_MODEL_PATCH_CONFIRMED_TTL_MS) return state;
  memory.modelPatch = undefined;
  return null;
}

/**
 * Returns whether the model need not be sent again. An agent's model is sent once. The user's own choice is sent before
 * every turn, unless the gateway answers slowly.
 */
function isPatchSuperfluous(
  turns: Turns,
  {
    sessionId,
    sessionKey,
    model,
    source,
    thinkingLevel,
  }: Required<Pick<ModelForTurn, 'model' | 'source'>> & ModelForTurn,
  verb: 'skipped' | 'skipped queued',
): boolean {
  if (thinkingLevel || !getConfirmedSessionModelPatch(turns, sessionId, sessionKey, model, source)) return false;
  const details = [`Session ${sessionId}.`, `OpenClaw key ${sessionKey}.`, `Model ${model}.`];
  if (source === SessionModelPatchSource.AgentModel) {
    const why = 'because the agent model is already confirmed.';
    console.debug(`[OpenClawRuntime] ${verb} sessions.patch before chat.send ${why}`, ...details);
    return true;
  }
  if (!turns.rpcHealth.isDegraded) return false;
  const why = 'because gateway session RPCs are degraded.';
  console.warn(
    `[OpenClawRuntime] ${verb} redundant sessions.patch before chat.send ${why}`,
    ...details,
    `Source ${source}.`,
  );
  return true;
}

/** Sets the thinking level of a session that has no model to set. A failure does not fail the turn. */
async function patchThinkingAlone(turns: Turns, { sessionId, sessionKey, thinkingLevel }: ModelForTurn) {
  const patch = thinkingPatch(sessionKey, thinkingLevel);
  const reason = 'thinking level before chat.send';
  await requestSessionPatchWithProfile(turns, { sessionId, sessionKey, patch, source: 'turn', reason }).catch(error =>
    turns.rpcHealth.failed('sessions.patch', error),
  );
}

function thinkingPatch(sessionKey: string, thinkingLevel?: string): OpenClawSessionPatch {
  return {
    ...(thinkingLevel && { thinkingLevel }),
    ...(isManagedSessionKey(sessionKey) && { reasoningLevel: OpenClawSessionReasoningLevel.Stream }),
  };
}
