/*
 * Keeps the account's models in memory and decides which of them may run a turn. An update builds
 * a new list, notes the models whose profile is unknown and compares fingerprints to report a
 * change. The gate looks a model up in that list and checks it against the requirements of its
 * profile. A model without a profile passes, unless it looks like one that needs it.
 */
import type { ServerModelItem, ServerModelMetadata } from '@shared/accounts/serverModels';
import {
  applyModelRuntimeProfileMetadata,
  ModelRuntimeProfile,
  normalizeModelIdForComparison,
  parseModelRuntimeProfile,
} from '@shared/providers';
import type { ValueOf } from '@shared/valueOf';

export const ServerModelRunGateReason = {
  MetadataMissing: 'metadata_missing',
  RuntimeProfileMissing: 'runtime_profile_missing',
  RuntimeProfileUnsupported: 'runtime_profile_unsupported',
  TransportUnsupported: 'transport_unsupported',
  ToolCallingUnavailable: 'tool_calling_unavailable',
  AgenticNotReady: 'agentic_not_ready',
} as const;
export type ServerModelRunGateReason = ValueOf<typeof ServerModelRunGateReason>;

export type ServerModelRunGateResult =
  { allowed: true; metadata: ServerModelMetadata } | { allowed: false; reason: ServerModelRunGateReason };

/**
 * These are ids in normalised form, so they have to be compared with the result of
 * normalizeModelIdForComparison and not with a raw id.
 */
const KIMI_K3_SERVER_MODEL_IDS: ReadonlySet<string> = new Set(['kimik3', 'moonshotkimik3', 'kimik3moonshot']);

/**
 * The wanted text has to be lower case already. A missing value matches nothing.
 */
const sameText = (value: string | undefined, wanted: string) => value?.trim().toLowerCase() === wanted;

/** Whether the id is one of the account's Kimi K3 models. Also works before the list has been loaded. */
export const isKnownPackageKimiK3ModelId = (modelId: string) =>
  KIMI_K3_SERVER_MODEL_IDS.has(normalizeModelIdForComparison(modelId));

/**
 * The id alone can decide. Otherwise provider and name have to agree: the id "k3" isn't in the
 * set, but provider "Moonshot" with the name "Kimi K3" is a match.
 */
export function isServerKimiK3Candidate({ modelId, provider, modelName }: ServerModelMetadata): boolean {
  if (isKnownPackageKimiK3ModelId(modelId)) return true;
  return sameText(provider, 'moonshot') && normalizeModelIdForComparison(modelName ?? '') === 'kimik3';
}

/** The models of the user's account, in the order of the account service. */
export class ServerModels {
  private models = new Map<string, ServerModelMetadata>();
  /** Models with a profile that this version doesn't know. They can't be used. */
  private unsupported = new Set<string>();

  /** Replaces the list. Returns whether it has changed. */
  updateServerModelMetadata(items: ServerModelItem[]): boolean {
    // Taken before the fields are replaced, as the comparison at the end needs the old state.
    const before = this.fingerprint();
    const models = new Map<string, ServerModelMetadata>();
    const unsupported = new Set<string>();
    for (const item of items) {
      const modelId = item.modelId?.trim();
      // An item without an id couldn't be looked up, so it is skipped without a warning.
      if (!modelId) continue;
      const runtimeProfile = parseModelRuntimeProfile(item.runtimeProfile);
      models.set(modelId, applyModelRuntimeProfileMetadata({ ...item, modelId, runtimeProfile }, runtimeProfile));
      // If an id occurs twice, the later item wins. Its earlier mark has to go too, or a usable
      // item would stay blocked by the one it replaced.
      unsupported.delete(modelId);
      // A profile that is missing, null or empty is normal. Only a value that is present but not
      // recognised marks the model as unsupported.
      if (runtimeProfile || item.runtimeProfile == null || item.runtimeProfile === '') continue;
      unsupported.add(modelId);
      console.warn(`[ClaudeSettings] ignored unsupported runtime profile for server model "${modelId}".`);
    }
    this.models = models;
    this.unsupported = unsupported;
    return this.fingerprint() !== before;
  }

  /**
   * Unlike an update, this doesn't report a change. Afterwards the gate answers metadata_missing
   * for every id until a list is loaded again.
   */
  clearServerModelMetadata() {
    this.models = new Map();
    this.unsupported = new Set();
  }

  getAllServerModelMetadata(): ServerModelMetadata[] {
    return [...this.models.values()];
  }

  getServerModelMetadata(modelId: string): ServerModelMetadata | null {
    return this.models.get(modelId.trim()) ?? null;
  }

  /** Decides whether a turn can use this model. */
  evaluateServerModelRunGate(modelId: string): ServerModelRunGateResult {
    const metadata = this.getServerModelMetadata(modelId);
    if (!metadata) return { allowed: false, reason: ServerModelRunGateReason.MetadataMissing };
    const reason = this.refusal(metadata);
    return reason ? { allowed: false, reason } : { allowed: true, metadata };
  }

  /** Returns the list in the form of a provider's models. Always contains the requested one. */
  buildServerFallbackModels(modelId: string) {
    const models = this.getAllServerModelMetadata().map(model => ({
      id: model.modelId,
      name: model.modelName || model.modelId,
      supportsImage: model.supportsImage,
      supportsVideo: model.supportsVideo,
      supportsThinking: model.supportsThinking,
      contextWindow: model.contextWindow,
      maxTokens: model.maxTokens,
    }));
    // A requested model that the list lacks is put in front with its id as its name: "new" with a
    // list of "k3" gives "new", "k3".
    return models.some(model => model.id === modelId) ? models : [{ id: modelId, name: modelId }, ...models];
  }

  /**
   * Returns the first reason that applies, or undefined if the model may run. The order matters,
   * because the later checks rely on a known profile.
   */
  private refusal(model: ServerModelMetadata): ServerModelRunGateReason | undefined {
    // Checked first, since the unrecognised profile was not kept in the metadata and the model
    // would otherwise be treated as one without a profile.
    if (this.unsupported.has(model.modelId)) return ServerModelRunGateReason.RuntimeProfileUnsupported;
    if (!model.runtimeProfile) {
      return isServerKimiK3Candidate(model) ? ServerModelRunGateReason.RuntimeProfileMissing : undefined;
    }
    if (model.runtimeProfile !== ModelRuntimeProfile.MoonshotKimiK3) {
      return ServerModelRunGateReason.RuntimeProfileUnsupported;
    }
    if (!sameText(model.apiFormat, 'openai')) return ServerModelRunGateReason.TransportUnsupported;
    // The account service has to confirm the ability. An undefined value refuses just like false.
    if (model.supportsToolCalling !== true) return ServerModelRunGateReason.ToolCallingUnavailable;
    return model.agenticReady === true ? undefined : ServerModelRunGateReason.AgenticNotReady;
  }

  /**
   * Properties are sorted by name, so their order within an item makes no difference, while the
   * order of the models does. The unsupported ids are included because the metadata alone doesn't
   * show them.
   */
  private fingerprint(): string {
    const sorted = this.getAllServerModelMetadata().map(model =>
      Object.entries(model).sort(([a], [b]) => (a < b ? -1 : 1)),
    );
    return JSON.stringify([sorted, [...this.unsupported]]);
  }
}
