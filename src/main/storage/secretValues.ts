import { PROVIDER_SECRET_FIELDS } from '@shared/app/appConfig';
import { isRecord } from '@shared/json';
import { isSealed, openAt, type Protector } from './protector';

/** Only the main process uses these, so a script that got into the page must not reach them. */
export const CREDENTIAL_KEYS = ['auth_tokens', 'auth_user', 'github_copilot_github_token', 'coding_plan_cookies'];
const WHOLE_VALUES = new Set([...CREDENTIAL_KEYS, 'providers_export_key', 'providers_export_password']);

type Fields = Record<string, unknown>;

/** Encrypts the secrets in a value. `stored` is the value's current form in the database. */
export function sealValue(key: string, value: unknown, stored: unknown, protector: Protector): unknown {
  if (key === 'app_config') {
    return mapSecrets(value, (text, path) => protector.seal(text, valueAt(stored, path)));
  }
  if (!WHOLE_VALUES.has(key)) return value;
  if (value === '' || value === null || value === undefined) return protector.seal('', stored) || value;
  // Encrypts the JSON, because the export key can be a text or a list of bytes.
  return protector.isAvailable() ? protector.seal(JSON.stringify(value)) : value;
}

/** Decrypts a stored value. Returns undefined if it is encrypted as a whole and can't be read. */
export function openValue(key: string, stored: unknown, protector: Protector): unknown {
  if (key === 'app_config') {
    return mapSecrets(stored, (text, path) => openAt(protector, text, [key, ...path].join('.')) ?? '');
  }
  if (!WHOLE_VALUES.has(key) || !isSealed(stored)) return stored;
  const json = openAt(protector, stored, key);
  return json === null ? undefined : JSON.parse(json);
}

/** Returns a copy of the settings with all secret texts changed. The rest is shared with the original. */
export function mapSecrets(config: unknown, change: (text: string, path: string[]) => string): unknown {
  if (!isRecord(config)) return config;
  const copy: Fields = { ...config };
  if (isRecord(config.api)) copy.api = changeFields(config.api, ['api'], ['key'], change);
  if (isRecord(config.providers)) {
    const providers: Fields = { ...config.providers };
    for (const [name, provider] of Object.entries(providers)) {
      if (isRecord(provider)) {
        providers[name] = changeFields(provider, ['providers', name], PROVIDER_SECRET_FIELDS, change);
      }
    }
    copy.providers = providers;
  }
  return copy;
}

function changeFields(
  record: Fields,
  path: string[],
  names: readonly string[],
  change: (text: string, path: string[]) => string,
): Fields {
  const copy = { ...record };
  for (const name of names) {
    const text = record[name];
    if (typeof text === 'string') copy[name] = change(text, [...path, name]);
  }
  return copy;
}

function valueAt(record: unknown, path: string[]): unknown {
  return path.reduce<unknown>((value, name) => (isRecord(value) ? value[name] : undefined), record);
}
