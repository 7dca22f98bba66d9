import { hasText, trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { MODEL_SNAPSHOT_CUSTOM_TYPE, SESSION_STATUS_TOOL_NAME } from '@shared/runtime';

/** The model of a session, as a record of the runtime has it. */
export interface ChannelSessionModelState {
  /** Null together with `explicitOverride` means that the user's choice was removed. */
  modelRef: string | null;
  /** True if the session has a model of its own. Otherwise `modelRef` is only the one that is in effect. */
  explicitOverride: boolean;
  source: 'sessions-list' | 'history' | 'session-status' | 'patchSession';
}

type Fields = Record<string, unknown>;

const PROVIDER_KEYS = ['modelProvider', 'provider', 'providerId'];
const MODEL_KEYS = ['model', 'modelId'];

export function buildModelRef(provider?: string | null, model?: string | null): string | null {
  const id = model?.trim();
  if (!id) return null;
  const owner = provider?.trim();
  return owner && !id.includes('/') ? `${owner}/${id}` : id;
}

function readModelRefFromRecord(
  record: Fields,
  { modelKeys = MODEL_KEYS, providerKeys = PROVIDER_KEYS }: { modelKeys?: string[]; providerKeys?: string[] } = {},
): string | null {
  return buildModelRef(firstText(record, providerKeys), firstText(record, modelKeys));
}

function readExplicitModelOverrideState(
  record: Fields,
  source: ChannelSessionModelState['source'],
): ChannelSessionModelState | null {
  if (!Object.hasOwn(record, 'modelOverride')) return null;
  const { modelOverride } = record;
  if (!hasText(modelOverride)) {
    const isCleared = modelOverride === null || modelOverride === undefined || typeof modelOverride === 'string';
    return isCleared ? { modelRef: null, explicitOverride: true, source } : null;
  }
  const provider = firstText(record, ['providerOverride', ...PROVIDER_KEYS]);
  return { modelRef: buildModelRef(provider, modelOverride), explicitOverride: true, source };
}

/** Reads a row of `sessions.list`. */
export function extractChannelSessionModelStateFromRow(row: Fields): ChannelSessionModelState | null {
  const source = 'sessions-list';
  return readExplicitModelOverrideState(row, source) ?? stateInEffect(readModelRefFromRecord(row), source);
}

/** Returns the newest model that the messages of a history name. */
export function extractChannelSessionModelStateFromHistory(entries: unknown[]): ChannelSessionModelState | null {
  return entries.reduce<ChannelSessionModelState | null>(
    (latest, entry) => extractSessionStatusModelState(entry) ?? extractModelSnapshotState(entry) ?? latest,
    null,
  );
}

function extractModelSnapshotState(entry: unknown): ChannelSessionModelState | null {
  const isSnapshot = isRecord(entry) && entry.type === 'custom' && entry.customType === MODEL_SNAPSHOT_CUSTOM_TYPE;
  if (!isSnapshot || !isRecord(entry.data)) return null;
  const modelRef = readModelRefFromRecord(entry.data, {
    modelKeys: ['modelId', 'model'],
    providerKeys: ['provider', 'modelProvider', 'providerId'],
  });
  return stateInEffect(modelRef, 'history');
}

function extractSessionStatusModelState(entry: unknown): ChannelSessionModelState | null {
  if (!isRecord(entry)) return null;
  const message = isRecord(entry.message) ? entry.message : entry;
  const isStatus =
    trimmedText(message.role) === 'toolResult' && trimmedText(message.toolName) === SESSION_STATUS_TOOL_NAME;
  const details = [message.details, entry.details].find(isRecord);
  if (!isStatus || !details) return null;
  const source = 'session-status';
  const explicit = readExplicitModelOverrideState(details, source);
  if (explicit || details.changedModel !== true) return explicit;
  const modelRef = readModelRefFromRecord(details);
  return modelRef ? { modelRef, explicitOverride: true, source } : null;
}

/** Returns the session's own model after `sessions.patch`: null for none, undefined if the answer does not say. */
export function extractModelOverrideFromPatchResult(
  answer: unknown,
  fallbackModel?: string | null,
): string | null | undefined {
  if (isRecord(answer)) {
    const explicit = isRecord(answer.entry) && readExplicitModelOverrideState(answer.entry, 'patchSession');
    if (explicit) return explicit.modelRef;
    const resolved = isRecord(answer.resolved) && readModelRefFromRecord(answer.resolved);
    if (resolved) return resolved;
  }
  return fallbackModel === undefined ? undefined : fallbackModel?.trim() || null;
}

function stateInEffect(modelRef: string | null, source: ChannelSessionModelState['source']) {
  return modelRef ? { modelRef, explicitOverride: false, source } : null;
}

function firstText(record: Fields, keys: string[]): string | undefined {
  return keys
    .map(key => record[key])
    .find(hasText)
    ?.trim();
}
