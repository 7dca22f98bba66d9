/*
 * Answers how many tokens a model may put out, from the extensions of an installed runtime and,
 * failing that, from a small built-in table. The first question builds an index from each
 * extension's manifest and from the builders in its catalogue module, which run in a child
 * process. Later questions only search the index. All names are trimmed and put in lower case,
 * both when stored and when looked up, so the two sides have to use the same helpers.
 */
import { spawnSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { isRecord, parseJson, recordOf } from '@shared/json';

/**
 * Applies to each extension's module separately. The calling thread is blocked meanwhile.
 */
const BUILDER_TIMEOUT_MS = 10_000;

/**
 * Only used for the built-in table; aliases from the runtime are kept in the index.
 */
const BUILT_IN_PROVIDER_ALIASES: Record<string, string> = {
  'minimax-cn': 'minimax',
  'minimax-portal-cn': 'minimax-portal',
};

/**
 * Has to be in lower case, because `findLimit` lowers the requested name but not these keys.
 */
const MINIMAX_MODELS = [
  'minimax-m3',
  'minimax-m2.7',
  'minimax-m2.7-highspeed',
  'minimax-m2.5',
  'minimax-m2.5-highspeed',
];

/** Only for official providers, because custom ones can use any name for any model. */
const BUILT_IN_MODEL_MAX_TOKENS = new Map<string, number>([
  ['anthropic/claude-sonnet-4-6', 64_000],
  ['anthropic/claude-sonnet-4.6', 64_000],
  ...['minimax', 'minimax-portal'].flatMap(provider =>
    MINIMAX_MODELS.map((model): [string, number] => [`${provider}/${model}`, 131_072]),
  ),
]);

const normalizeLookupPart = (text: string) => text.trim().toLowerCase();
/**
 * Makes names with different separators comparable: "minimax-portal" becomes "minimaxportal".
 */
const compactLookupPart = (text: string) => normalizeLookupPart(text).replace(/[^a-z0-9]/g, '');
const catalogKey = (providerId: string, modelId: string) =>
  `${normalizeLookupPart(providerId)}/${normalizeLookupPart(modelId)}`;
const entriesOf = (value: unknown) => (isRecord(value) ? Object.entries(value) : []);

/**
 * Keys and targets are normalised. The limits use "provider/model" as key, as `catalogKey` builds
 * it.
 */
interface CatalogIndex {
  maxTokensByKey: Map<string, number>;
  providerAliases: Map<string, string>;
  modelAliasesByProvider: Map<string, Map<string, string>>;
}

/** Reads the output limits of models from the installed runtime's extensions, once. */
export class OpenClawModelCatalog {
  /**
   * Kept as long as the object exists, also if no runtime was found. A change of the installation
   * needs a new object.
   */
  private index?: CatalogIndex;

  constructor(private readonly findRuntimeRoot: () => string | null) {}

  resolveOpenClawCatalogModelMaxTokens(providerId: string, modelId: string): number | undefined {
    this.index ??= buildOpenClawCatalogIndex(this.findRuntimeRoot());
    const { providerAliases, modelAliasesByProvider, maxTokensByKey } = this.index;
    const provider = normalizeLookupPart(providerId);
    // The provider's own name goes before its alias, and an alias is followed for one step only. A
    // limit found here takes precedence over the built-in one.
    for (const candidate of [provider, providerAliases.get(provider)]) {
      if (!candidate) continue;
      const limit = findLimit(maxTokensByKey, candidate, modelId, modelAliasesByProvider.get(candidate));
      if (limit) return limit;
    }
    return findLimit(BUILT_IN_MODEL_MAX_TOKENS, BUILT_IN_PROVIDER_ALIASES[provider] ?? provider, modelId);
  }
}

function findLimit(limits: Map<string, number>, providerId: string, modelId: string, aliases?: Map<string, string>) {
  const id = normalizeLookupPart(modelId);
  // Tried in this order. For "vendor/claude-new-5-1" the third name, "claude-new-5-1", fits. Dots
  // are only replaced if the whole ID starts with "claude-", so "claude-new-5.1" becomes
  // "claude-new-5-1", but the same name after a prefix keeps its dot.
  const names = [
    id,
    aliases?.get(id),
    id.split('/').at(-1),
    id.startsWith('claude-') ? id.replaceAll('.', '-') : undefined,
  ];
  for (const name of names) {
    const limit = name && providerId && limits.get(`${providerId}/${name}`);
    if (limit) return limit;
  }
  return undefined;
}

function buildOpenClawCatalogIndex(runtimeRoot: string | null): CatalogIndex {
  const index: CatalogIndex = {
    maxTokensByKey: new Map(),
    providerAliases: new Map(),
    modelAliasesByProvider: new Map(),
  };
  for (const extension of listExtensions(runtimeRoot)) {
    const manifest = readManifest(extension);
    if (!manifest) continue;
    // The manifest goes first, so a limit from a builder replaces one from the manifest for the
    // same model.
    indexManifestCatalog(index, manifest);
    indexProviderCatalogBuilders(index, extension, manifest.providers);
  }
  return index;
}

function listExtensions(runtimeRoot: string | null): string[] {
  // An empty list, here or after an error, leaves the index empty, and only the built-in table
  // answers.
  if (!runtimeRoot) return [];
  const extensions = path.join(runtimeRoot, 'dist', 'extensions');
  try {
    // Takes in all entries, plain files too. Those drop out later, since no manifest can be read
    // below them.
    return fs.readdirSync(extensions).map(name => path.join(extensions, name));
  } catch {
    return [];
  }
}

/**
 * Returns undefined for a missing or unreadable manifest and for one that isn't an object, so one
 * bad extension doesn't stop the others.
 */
function readManifest(extension: string): Record<string, unknown> | undefined {
  try {
    const manifest = parseJson(fs.readFileSync(path.join(extension, 'openclaw.plugin.json'), 'utf8'));
    return isRecord(manifest) ? manifest : undefined;
  } catch {
    return undefined;
  }
}

function indexManifestCatalog(index: CatalogIndex, manifest: Record<string, unknown>) {
  const catalog = recordOf(manifest.modelCatalog);
  for (const [provider, config] of entriesOf(catalog.providers)) indexProviderModels(index, provider, config);
  for (const [alias, target] of entriesOf(catalog.aliases)) {
    addAlias(index.providerAliases, alias, isRecord(target) ? target.provider : undefined);
  }
  for (const [alias, target] of entriesOf(manifest.providerAuthAliases)) addAlias(index.providerAliases, alias, target);

  const normalization = recordOf(manifest.modelIdNormalization);
  for (const [provider, rules] of entriesOf(normalization.providers)) {
    const id = normalizeLookupPart(provider);
    // Continues an existing map, so that several extensions can add aliases for the same provider.
    const aliases = index.modelAliasesByProvider.get(id) ?? new Map();
    index.modelAliasesByProvider.set(id, aliases);
    for (const [alias, target] of entriesOf(isRecord(rules) ? rules.aliases : undefined))
      addAlias(aliases, alias, target);
  }
}

function addAlias(aliases: Map<string, string>, alias: string, target: unknown) {
  const [from, to] = [normalizeLookupPart(alias), typeof target === 'string' ? normalizeLookupPart(target) : ''];
  // Blank names and targets that aren't strings are ignored. A repeated alias takes the last
  // target.
  if (from && to) aliases.set(from, to);
}

function indexProviderModels(index: CatalogIndex, providerId: string, config: unknown) {
  if (!normalizeLookupPart(providerId) || !isRecord(config) || !Array.isArray(config.models)) return;
  for (const model of config.models) {
    const { id, maxTokens } = recordOf(model);
    // Only positive, finite numbers are stored. That lets the lookups treat 0 or undefined as "not
    // found".
    if (typeof id !== 'string' || typeof maxTokens !== 'number' || !Number.isFinite(maxTokens) || maxTokens <= 0)
      continue;
    index.maxTokensByKey.set(catalogKey(providerId, id), maxTokens);
  }
}

/** Prints the results of all builders in a catalogue module. Skips those that fail. */
const RUN_BUILDERS = `
const module = await import(process.argv[1]);
const built = {};
for (const [name, build] of Object.entries(module)) {
  if (typeof build !== 'function' || !/^build.*Provider$/.test(name)) continue;
  try { built[name] = await build(process.env); } catch {}
}
process.stdout.write(JSON.stringify(built));
process.exit(0);`;

function indexProviderCatalogBuilders(index: CatalogIndex, extension: string, providers: unknown) {
  const providerIds = (Array.isArray(providers) ? providers : []).filter(id => typeof id === 'string' && id.trim());
  const module = path.join(extension, 'provider-catalog.js');
  // Avoids starting a process if there is nothing to run or no provider to assign the results to.
  if (!providerIds.length || !fs.existsSync(module)) return;
  // The child process keeps a module that throws or hangs away from this one. The script prints
  // only once, at its end, so a module that is stopped by the timeout adds no limits. The path is
  // passed as a file URL, which encodes characters such as "#".
  const { stdout } = spawnSync(
    process.execPath,
    ['--input-type=module', '-e', RUN_BUILDERS, pathToFileURL(module).href],
    {
      encoding: 'utf8',
      timeout: BUILDER_TIMEOUT_MS,
      windowsHide: true,
    },
  );
  // The output is null if the process couldn't start, hence the empty text.
  for (const [builder, config] of entriesOf(parseJson(stdout ?? ''))) {
    for (const id of selectProviderIdsForBuilder(builder, providerIds)) indexProviderModels(index, id, config);
  }
}

/** Returns the providers that match the name of a builder. An exact match takes precedence. */
export function selectProviderIdsForBuilder(builderName: string, providerIds: string[]): string[] {
  // "buildMinimaxPortalProvider" becomes "minimaxportal". The order matters: "Provider" has to go
  // before the endings in front of it, and "StaticCatalog" before "Catalog", or "static" would
  // remain.
  const key = compactLookupPart(
    [/^build/i, /Provider$/i, /StaticCatalog$/i, /Catalog$/i].reduce(
      (name, part) => name.replace(part, ''),
      builderName,
    ),
  );
  if (!key) return [];
  const lengthOf = (id: string) => compactLookupPart(id).length;
  // IDs without letters or digits are left out, because every name contains the empty string.
  const matches = providerIds.filter(id => lengthOf(id) && key.includes(compactLookupPart(id)));
  // If no name fits, a sole provider gets the result anyway. With several it would be a guess, so
  // none does.
  if (!matches.length) return providerIds.length === 1 ? providerIds : [];
  // "minimaxportal" contains both "minimax" with 7 characters and "minimaxportal" with 13, so only
  // "minimax-portal" remains. IDs of equal length are all kept.
  const longest = Math.max(...matches.map(lengthOf));
  return matches.filter(id => lengthOf(id) === longest);
}
