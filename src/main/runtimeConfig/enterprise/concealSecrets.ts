import { isSecretName } from '@main/ground/logSanitizer';
import { isRecord } from '@shared/json';
import type { UserSecrets } from '../userSecrets';
import type { Fields } from './configPackage';

/** Any text in these records can be a secret, whatever its name is. */
const SECRET_RECORDS: readonly string[] = ['env', 'headers'];

/**
 * Replaces the secrets that a package contains in plain text, because the runtime's configuration must not contain any.
 * The package's own placeholders stay: they name variables of the computer.
 */
export function concealSecrets(config: Fields, secrets: UserSecrets): Fields {
  const conceal = (value: unknown, isSecret: boolean, place: string[]): unknown => {
    // The runtime fills no placeholders there.
    if (place.join('.') === 'agents.list') return value;
    if (typeof value === 'string') {
      return isSecret && !value.includes('${') ? secrets.conceal(value, 'enterprise', ...place) : value;
    }
    if (Array.isArray(value)) return value.map((item, index) => conceal(item, isSecret, [...place, String(index)]));
    return isRecord(value) ? concealRecord(value, place) : value;
  };
  const concealRecord = (record: Fields, place: string[]): Fields => {
    const holdsSecrets = SECRET_RECORDS.includes(place.at(-1) ?? '');
    const entries = Object.entries(record).map(([name, value]) => [
      name,
      conceal(value, holdsSecrets || isSecretName(name), [...place, name]),
    ]);
    return Object.fromEntries(entries);
  };
  return concealRecord(config, []);
}
