/*
 * Brings stored provider entries up to the current offers without undoing what the user changed.
 * Each entry is laid over its default, its model list is migrated, its endpoint is moved if it was
 * a replaced default, and the result is normalized. A map of versions travels through these steps
 * and is raised in place, so it must be stored together with the providers. The migration tables
 * decide what is added, removed or reordered.
 */
import type { AppConfig, ProviderConfig, ProviderModel } from '@shared/app/appConfig';
import { isRecord } from '@shared/json';
import { isValidContextWindow, normalizeModelIdForComparison } from '@shared/providers';
import {
  ADDED_PROVIDER_MODELS,
  ADDED_PROVIDER_MODELS_MIGRATION_VERSION,
  LEGACY_PROVIDER_API_FORMAT_DEFAULTS,
  type ModelAddition,
  PROVIDER_MODEL_CONTEXT_WINDOW_OVERRIDES,
  RECENT_PROVIDER_MODEL_MIGRATIONS,
  REMOVED_PROVIDER_MODELS,
  REORDER_PROVIDER_MODELS,
} from './migrations';
import { normalizeProvider, normalizeProviderBaseUrl, type Providers } from './normalize';

/** Provider key to the highest migration applied to its model list; absent means 0. */
export type MigrationVersions = Record<string, number>;

/** The stored providers, completed by the defaults and with their model lists brought up to date. */
export function hydrateProviders(stored: unknown, storedVersions: MigrationVersions | undefined, defaults: Providers) {
  // The steps below raise versions in this copy, so the caller's stored map stays as it was for
  // the later comparison.
  const versions = { ...storedVersions };
  // Without stored providers the defaults are returned as they are, with no version raised.
  if (!isRecord(stored)) return { providers: defaults, versions };
  const keys = new Set([...Object.keys(defaults), ...Object.keys(stored)]);
  const providers = Object.fromEntries(
    [...keys].map(key => {
      // The merge is shallow: a stored model list replaces the default list as a whole, and new
      // models reach it only through migrateModels.
      const entry = { ...defaults[key], ...(isRecord(stored[key]) ? stored[key] : {}) } as ProviderConfig;
      return [key, hydrateProvider(key, entry, versions, defaults[key])];
    }),
  );
  return { providers, versions };
}

/** Earlier versions had a single custom provider. */
export function migrateCustomProviders<Config extends { providers?: Providers }>(config: Config): Config {
  const { custom, ...others } = config.providers ?? {};
  // If custom_0 exists already, nothing is moved and the same object is returned, with custom
  // still in it.
  return custom && !others.custom_0 ? { ...config, providers: { ...others, custom_0: custom } } : config;
}

/** Removes models that no provider offers any more from the default model and the legacy list. */
export function withoutRemovedModels(
  model: AppConfig['model'],
  defaultModel: string,
  removed = REMOVED_PROVIDER_MODELS,
): AppConfig['model'] {
  // Ids from all providers are pooled, because the legacy list does not say which provider a model
  // belongs to.
  const gone = new Set(Object.values(removed).flat());
  if (gone.size === 0) return model;
  return {
    ...model,
    defaultModel: gone.has(model.defaultModel) ? defaultModel : model.defaultModel,
    availableModels: model.availableModels.filter(({ id }) => !gone.has(id)),
  };
}

/**
 * Needed whenever the user's own edit of the providers is stored: the list then counts as current,
 * even if it lacks models that a migration would add.
 */
export function markCurrentProviderModelMigrationsApplied(versions: MigrationVersions = {}): MigrationVersions {
  const marked = { ...versions };
  for (const key of Object.keys(ADDED_PROVIDER_MODELS)) raise(marked, key, ADDED_PROVIDER_MODELS_MIGRATION_VERSION);
  for (const [key, { version }] of Object.entries(RECENT_PROVIDER_MODEL_MIGRATIONS)) raise(marked, key, version);
  return marked;
}

export function getNewlyAppliedProviderModelMigrations(
  before: MigrationVersions = {},
  after: MigrationVersions = {},
): string[] {
  // Marking an empty map gives the latest version per provider, such as 2 for moonshot. A provider
  // is named only if it was below that before and has reached it after.
  return Object.entries(markCurrentProviderModelMigrationsApplied())
    .filter(([key, latest]) => (before[key] ?? 0) < latest && (after[key] ?? 0) >= latest)
    .map(([key]) => key);
}

/** Records the migration as applied once the provider's list contains its models. */
function hydrateProvider(
  key: string,
  entry: ProviderConfig,
  versions: MigrationVersions,
  defaults?: ProviderConfig,
): ProviderConfig {
  // A models value that is not an array is dropped with its key, and no version is raised for that
  // provider.
  const { models, ...rest } = entry;
  const migrated = Array.isArray(models)
    ? { ...entry, models: migrateModels(key, models, versions, defaults?.models) }
    : rest;
  // The endpoint move comes first because it compares the stored format, which normalizeProvider
  // replaces by the effective one.
  return normalizeProvider(key, migrateProviderDefaultApiFormat(key, migrated));
}

function migrateModels(
  key: string,
  stored: ProviderModel[],
  versions: MigrationVersions,
  defaults: ProviderModel[] = [],
): ProviderModel[] {
  // Entries that are null or have no string id are filtered out first, since the later steps read
  // the id without checking.
  let models = withoutRemoved(
    key,
    stored.filter(model => typeof model?.id === 'string'),
  );
  const added = ADDED_PROVIDER_MODELS[key];
  if (added) {
    // Having even one of the models counts as done, as the list then already knew this addition.
    // With one of qianfan's five present, four are missing, 4 < 5, and nothing is added.
    const isDone =
      (versions[key] ?? 0) >= ADDED_PROVIDER_MODELS_MIGRATION_VERSION ||
      missingFrom(models, added).length < added.modelIds.length;
    if (!isDone) models = add(models, added, defaults);
    // Raised in both cases, so that deleting the last of these models later does not trigger the
    // addition again.
    raise(versions, key, ADDED_PROVIDER_MODELS_MIGRATION_VERSION);
  }
  const recent = RECENT_PROVIDER_MODEL_MIGRATIONS[key];
  // Reads the version just raised above. A moonshot list at 0 first gets kimi-k2.6 and version 1,
  // then kimi-k3 in front of it and version 2.
  if (recent && (versions[key] ?? 0) < recent.version) {
    models = add(models, recent, defaults);
    raise(versions, key, recent.version);
  }
  models = models.map(model => withContextWindow(key, model));
  return REORDER_PROVIDER_MODELS.has(key) ? inOrderOf(defaults, models) : models;
}

export function withoutRemoved(key: string, models: ProviderModel[], removed = REMOVED_PROVIDER_MODELS) {
  return models.filter(({ id }) => !removed[key]?.includes(id));
}

export function migrateProviderDefaultApiFormat(
  key: string,
  entry: ProviderConfig,
  moves = LEGACY_PROVIDER_API_FORMAT_DEFAULTS,
): ProviderConfig {
  const move = moves[key];
  // The stored URL is compared in normalized form, so a trailing slash does not prevent the move.
  if (!move || normalizeProviderBaseUrl(key, entry.baseUrl) !== move.fromBaseUrl) return entry;
  // A missing format counts as the old default. A different one was chosen on purpose or set
  // elsewhere, and the entry stays as it is.
  if (entry.apiFormat && entry.apiFormat !== move.fromApiFormat) return entry;
  return { ...entry, baseUrl: move.toBaseUrl, apiFormat: move.toApiFormat };
}

function missingFrom(models: ProviderModel[], addition: ModelAddition): string[] {
  const present = new Set(models.map(({ id }) => normalizeModelIdForComparison(id)));
  return addition.modelIds.filter(id => !present.has(normalizeModelIdForComparison(id)));
}

function add(models: ProviderModel[], addition: ModelAddition, offered: ProviderModel[]): ProviderModel[] {
  const ids = missingFrom(models, addition);
  // The ids follow the order of the addition and must equal those in the default list exactly. An
  // id not found there adds nothing. The copies keep the defaults from being shared.
  const missing = ids.flatMap(id => offered.filter(model => model.id === id).map(model => ({ ...model })));
  return addition.position === 'start' ? [...missing, ...models] : [...models, ...missing];
}

function withContextWindow(key: string, model: ProviderModel): ProviderModel {
  const contextWindow = PROVIDER_MODEL_CONTEXT_WINDOW_OVERRIDES[key]?.[model.id];
  return contextWindow && !isValidContextWindow(model.contextWindow) ? { ...model, contextWindow } : model;
}

/** The user's own models come last, in the order they had. */
function inOrderOf(defaults: ProviderModel[], models: ProviderModel[]): ProviderModel[] {
  const order = defaults.map(({ id }) => normalizeModelIdForComparison(id));
  if (order.length === 0) return models;
  const place = ({ id }: ProviderModel) => {
    const index = order.indexOf(normalizeModelIdForComparison(id));
    // An unknown model gets the place after the last default: with three defaults that is 3. The
    // sort is stable, so several of them keep their order.
    return index < 0 ? order.length : index;
  };
  return models.toSorted((a, b) => place(a) - place(b));
}

/**
 * Changes the map in place and never lowers a version, so a higher stored number survives.
 */
function raise(versions: MigrationVersions, key: string, version: number): void {
  versions[key] = Math.max(versions[key] ?? 0, version);
}
