/*
 * Reads an export file and lays its providers over the current ones without changing those. The
 * text is first checked for its type and version; the merge then takes the accepted file together
 * with a function that opens encrypted keys, so it needs to know nothing of passwords or key
 * stores. The result holds only the providers that the file changes, plus two flags by which the
 * caller judges whether the keys could be opened.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { ProviderAuthType } from '@shared/providers';
import { parseUrl } from '@shared/url';
import { getEffectiveApiFormat } from '@window/services/providers/apiFormat';
import { resolveBaseUrl } from '@window/services/providers/baseUrl';
import { providerKeys } from '@window/services/providers/keys';
import { emptyCustomProvider, type Providers } from '../rules/providerTable';
import { EXPORT_TYPE, normalizeModels } from './exportFile';

type Fields = Record<string, unknown>;

/** Version 2 needs the password, version 1 a key that only the exporting installation has. */
export interface ImportedFile {
  version: 1 | 2;
  providers: Fields;
}

/** Returns nothing if the text is no export of providers. */
export function readProvidersFile(text: string): ImportedFile | undefined {
  const file = parseJson(text);
  if (file === undefined) {
    console.warn('[Settings] import failed: invalid JSON in file');
    return undefined;
  }
  // All four fields are still unknown values here, so each is checked before it is used.
  const { type, version, providers, encryption } = recordOf(file);
  if (type !== EXPORT_TYPE || !isRecord(providers)) {
    console.warn(`[Settings] import failed: invalid format, type=${type}, hasProviders=${Boolean(providers)}`);
    return undefined;
  }
  // Version 2 counts only if the file also says that its keys come from a password; otherwise it
  // ends as an unsupported version below.
  if (version === 2 && isRecord(encryption) && encryption.keySource === 'password') {
    console.info('[Settings] import: detected v2 password-based encryption');
    return { version, providers };
  }
  if (version === 1) {
    console.info('[Settings] import: detected v1 local-key encryption');
    return { version, providers };
  }
  console.warn(`[Settings] import failed: unsupported version=${version}`);
  return undefined;
}

export interface ImportResult {
  /** The changed providers, complete. */
  providers: Providers;
  /** Whether a key could not be read. */
  hasUnreadableKeys: boolean;
  hasNewKeys: boolean;
}

/** Lays the file over the current providers. `openKey` decrypts a key. */
export async function mergeImport(
  { version, providers: imported }: ImportedFile,
  current: Providers,
  openKey: (encrypted: Fields) => Promise<string>,
): Promise<ImportResult> {
  const fileKeys = Object.keys(imported);
  console.info(`[Settings] v${version} import: processing ${fileKeys.length} providers from file`);
  // The merges run concurrently and share this object. That works in any order because the flags
  // only ever turn from false to true.
  const result: ImportResult = { providers: {}, hasUnreadableKeys: false, hasNewKeys: false };
  const merge = async (key: string) => {
    const entry = imported[key] as Fields;
    const encrypted = encryptedKeyOf(entry, version);
    // A key that is a plain string is taken as it stands. An encrypted one replaces it below, with
    // undefined if it can't be opened.
    let apiKey = typeof entry.apiKey === 'string' ? entry.apiKey : undefined;
    if (encrypted) {
      // The catch keeps one unreadable key from rejecting the whole import. The provider's other
      // settings are still taken over, and layOver keeps the current key.
      apiKey = await openKey(encrypted).catch(() => undefined);
      const outcome = apiKey === undefined ? 'failed to decrypt' : 'decrypted';
      console.info(`[Settings] v${version} import: ${outcome} key for ${key}`);
      result.hasUnreadableKeys ||= apiKey === undefined;
    }
    // An empty key, or one equal to the current key, is not new.
    result.hasNewKeys ||= Boolean(apiKey) && apiKey !== current[key]?.apiKey;
    return [key, layOver(key, current[key], entry, apiKey)] as const;
  };
  // Only known providers whose entry is a record go on, which is what makes the cast in merge
  // hold. Object.hasOwn keeps inherited properties from passing as entries.
  const known = providerKeys.filter(key => Object.hasOwn(imported, key) && isRecord(imported[key]));
  result.providers = Object.fromEntries(await Promise.all(known.map(merge)));
  if (known.length) console.info(`[Settings] v${version} import complete: updated ${known.length} providers`);
  else {
    const names = fileKeys.join(', ');
    console.warn(`[Settings] v${version} import failed: no matching providers found, file keys: ${names}`);
  }
  return result;
}

/**
 * Finds the encrypted form of a key, or nothing if there is none. Version 2 requires a salt.
 * Version 1 has two layouts: a record under apiKey, or two separate strings, which are put
 * together here so that openKey receives a record either way.
 */
function encryptedKeyOf({ apiKey, apiKeyEncrypted, apiKeyIv }: Fields, version: 1 | 2): Fields | undefined {
  if (version === 2) return isRecord(apiKey) && apiKey.salt ? apiKey : undefined;
  if (isRecord(apiKey)) return apiKey;
  const isOlder = typeof apiKeyEncrypted === 'string' && typeof apiKeyIv === 'string';
  return isOlder ? { encrypted: apiKeyEncrypted, iv: apiKeyIv } : undefined;
}

function layOver(
  key: string,
  current: ProviderConfig = emptyCustomProvider(),
  entry: Fields,
  apiKey: string | undefined,
): ProviderConfig {
  // Each value from the file is checked or normalized, and where it is missing or of the wrong
  // type the current one stays.
  const { enabled, codingPlanEnabled, apiFormat } = entry;
  const baseUrl = typeof entry.baseUrl === 'string' ? entry.baseUrl : current.baseUrl;
  const changed: ProviderConfig = {
    ...current,
    enabled: typeof enabled === 'boolean' ? enabled : current.enabled,
    apiKey: apiKey ?? current.apiKey,
    baseUrl,
    apiFormat: getEffectiveApiFormat(key, apiFormat ?? current.apiFormat),
    models: normalizeModels(entry.models) ?? current.models,
  };
  if (typeof codingPlanEnabled === 'boolean') changed.codingPlanEnabled = codingPlanEnabled;
  // A key or a sign-in that the file doesn't bring must not go to another server because of the file.
  const keepsSecret = current.authType === ProviderAuthType.OAuth || (apiKey === undefined && hasText(current.apiKey));
  // Example: the current key belongs to server A, and the file names server B but brings no key.
  // The address of A is kept while the file's other settings still apply. If the file brings its
  // own key, B is taken over.
  return keepsSecret && originOf(key, changed) !== originOf(key, current)
    ? { ...changed, baseUrl: current.baseUrl }
    : changed;
}

/**
 * Compares servers and not whole addresses, so a file may still change the path on the same
 * server. The format takes part because the address is resolved with it.
 */
const originOf = (key: string, { baseUrl, apiFormat }: ProviderConfig) =>
  parseUrl(resolveBaseUrl(key, baseUrl, getEffectiveApiFormat(key, apiFormat)).trim())?.origin;
