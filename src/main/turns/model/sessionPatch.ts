import type { OpenClawSessionPatch } from '@shared/cowork/records';
import { isManagedSessionKey } from '@shared/cowork/sessionKeys';
import { getSessionKeysForSession, rememberSessionKey, toSessionKey } from '../sessions/sessionKeys';
import { memoryOf, type Turns } from '../turns';
import { extractModelOverrideFromPatchResult } from './modelRecords';
import {
  enqueueSessionModelPatch,
  rememberSessionModelPatch,
  requestSessionPatchWithProfile,
  SessionModelPatchSource,
} from './modelSync';

/** Changes settings of the runtime's session. The result has a `modelOverride` if the patch named a model. */
export async function patchSession(
  turns: Turns,
  sessionId: string,
  { model, ...others }: OpenClawSessionPatch,
): Promise<{ modelOverride?: string }> {
  const sessionKey = chooseSessionKey(turns, sessionId);
  rememberSessionKey(turns, sessionId, sessionKey);
  await turns.link.ensureGatewayClientReady();

  async function send(patch: OpenClawSessionPatch): Promise<unknown> {
    try {
      const reason = 'user-requested session patch';
      const request = { sessionId, sessionKey, patch, source: 'patchSession', reason };
      const answer = await requestSessionPatchWithProfile(turns, request);
      turns.rpcHealth.reset();
      return answer;
    } catch (error) {
      turns.rpcHealth.failed('sessions.patch', error);
      throw error;
    }
  }

  if (model === undefined) {
    await send(others);
    return {};
  }
  const wanted = model ? turns.services.normalizeModelRef(model) : model;
  // Queued, so that it runs after the model syncs that turns have already started.
  const answer = await enqueueSessionModelPatch(turns, sessionId, () => send({ model: wanted, ...others }));
  const modelOverride = extractModelOverrideFromPatchResult(answer, wanted || null) ?? '';
  if (modelOverride) {
    const source = SessionModelPatchSource.SessionOverride;
    rememberSessionModelPatch(turns, sessionId, sessionKey, modelOverride, source);
  } else {
    memoryOf(turns, sessionId).modelPatch = undefined;
  }
  return { modelOverride };
}

function chooseSessionKey(turns: Turns, sessionId: string): string {
  const session = turns.store.getSession(sessionId, 0);
  if (!session) throw new Error(`Session ${sessionId} not found`);
  return (
    turns.activeTurns.get(sessionId)?.sessionKey.trim() ||
    getSessionKeysForSession(turns, sessionId).find(key => !isManagedSessionKey(key)) ||
    toSessionKey(sessionId, session.agentId)
  );
}
