/*
 * Checks a settings patch from a window, has the router apply it and returns the stored session.
 * Only a change of model is also written to the store. Since the router comes first, a patch that
 * it rejects leaves the store unchanged.
 */
import type { MainBridge } from '@main/bridge';
import { IPC_STRING_MAX_CHARS } from '@main/bridge';
import { runtimeSession } from '@shared/cowork/bridge';
import type { OpenClawSessionPatch } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import type { CoworkHandlerDeps } from './deps';

/**
 * Other fields of the input are dropped without an error.
 */
const PATCH_FIELDS = [
  'model',
  'thinkingLevel',
  'reasoningLevel',
  'elevatedLevel',
  'responseUsage',
  'sendPolicy',
] as const;

/** Changes the runtime settings of a session, such as its model. */
export function registerSessionPatchRequest({ handle }: MainBridge, deps: CoworkHandlerDeps): void {
  handle(runtimeSession.patch, 'Failed to patch OpenClaw session', async (input: unknown) => {
    if (!isRecord(input)) throw new Error('Invalid OpenClaw session patch input.');
    const sessionId = typeof input.sessionId === 'string' ? input.sessionId.trim() : '';
    if (!sessionId) throw new Error('Session ID is required.');
    const patch = sanitizeOpenClawSessionPatch(input.patch);
    // Null and an empty text skip this and are passed on as they are.
    if (patch.model) patch.model = deps.modelRefs.normalizeOpenClawModelRef(patch.model);

    const store = deps.getCoworkStore();
    const { modelOverride } = await deps.router.patchSession(sessionId, patch);
    if (patch.model !== undefined) {
      // The router's own answer wins: 'm' is sent as 'p/m', but 'p/settled' is stored if it
      // reports that. A null model without such an answer becomes ''.
      store.updateSession(sessionId, { modelOverride: modelOverride ?? patch.model ?? '' }, { touchUpdatedAt: false });
    }
    const session = store.getSession(sessionId);
    if (!session) throw new Error(`Session ${sessionId} not found`);
    return { session };
  });
}

function sanitizeOpenClawSessionPatch(input: unknown): OpenClawSessionPatch {
  if (!isRecord(input)) throw new Error('Invalid session patch payload.');
  const given = PATCH_FIELDS.map(field => [field, sanitizeOptionalPatchValue(input[field])] as const).filter(
    ([, value]) => value !== undefined,
  );
  if (given.length === 0) throw new Error('Session patch is empty.');
  return Object.fromEntries(given);
}

/**
 * Undefined means not given and is filtered out by the caller, while null remains in the patch as
 * a value.
 */
function sanitizeOptionalPatchValue(value: unknown): string | null | undefined {
  if (value === undefined || value === null) return value;
  if (typeof value !== 'string') throw new Error('Session patch value must be a string or null.');
  const text = value.trim();
  if (text.length > IPC_STRING_MAX_CHARS) throw new Error('Session patch value is too long.');
  return text;
}
