import { isRecord } from '@shared/json';
import { isSealed, openAt, type Protector } from './protector';

const WHOLE_VALUES = new Set(['github_copilot_github_token', 'providers_export_key']);
const PROVIDER_FIELDS = ['apiKey', 'oauthAccessToken', 'oauthRefreshToken'];

type Fields = Record<string, unknown>;

/** The form in which a value of the key-value table is stored. `stored` is the form that lies there now. */
export function sealValue(key: string, value: unknown, stored: unknown, protector: Protector): unknown {
  if (key === 'app_config') {
    return mapSecrets(value, (text, path) => protector.seal(text, valueAt(stored, path)));
  }
  if (!WHOLE_VALUES.has(key)) return value;
  if (value === '' || value === null || value === undefined) return protector.seal('', stored) || value;
  // The export key may be a text or a list of bytes: its JSON is sealed, so it comes back as what it was.
  return protector.isAvailable() ? protector.seal(JSON.stringify(value)) : value;
}

/** A stored value in plain; undefined when it is sealed as a whole and cannot be opened. */
export function openValue(key: string, stored: unknown, protector: Protector): unknown {
  if (key === 'app_config') {
    return mapSecrets(stored, (text, path) => openAt(protector, text, [key, ...path].join('.')) ?? '');
  }
  if (!WHOLE_VALUES.has(key) || !isSealed(stored)) return stored;
  const json = openAt(protector, stored, key);
  return json === null ? undefined : JSON.parse(json);
}

/** Copies the settings record with each of its secret texts changed; everything else is shared with the original. */
function mapSecrets(config: unknown, change: (text: string, path: string[]) => string): unknown {
  if (!isRecord(config)) return config;
  const copy: Fields = { ...config };
  if (isRecord(config.api)) copy.api = changeFields(config.api, ['api'], ['key'], change);
  if (isRecord(config.providers)) {
    const providers: Fields = { ...config.providers };
    for (const [name, provider] of Object.entries(providers)) {
      if (isRecord(provider)) {
        providers[name] = changeFields(provider, ['providers', name], PROVIDER_FIELDS, change);
      }
    }
    copy.providers = providers;
  }
  return copy;
}

function changeFields(
  record: Fields,
  path: string[],
  names: string[],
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
