import { createHash } from 'node:crypto';
import { isRecord } from '@shared/json';
import { envPlaceholder } from './providers/descriptors';

/** The program's own variables; the runtime's tools read them by name and they hold no secrets. */
const OWN_NAME = /^CRUBELAI_/;

const variableFor = (place: string[]) => {
  const digest = createHash('sha256').update(JSON.stringify(place)).digest('hex');
  return `CRUBEL_USER_${digest.slice(0, 12).toUpperCase()}`;
};

/**
 * What users enter for other programs (environments, headers, plug-in settings) may hold secrets. The written file
 * names a variable in place of each text; the values go into the gateway's environment.
 */
export class UserSecrets {
  readonly variables: Record<string, string> = {};

  /** The same value with each text in it replaced. `place` says whose it is and tells equal names apart. */
  conceal<Value>(value: Value, ...place: string[]): Value {
    if (typeof value === 'string') return (value && this.keep(value, place)) as Value;
    if (Array.isArray(value)) return value.map((item, index) => this.conceal(item, ...place, String(index))) as Value;
    if (!isRecord(value)) return value;
    const entries = Object.entries(value).map(([name, inner]) => [
      name,
      OWN_NAME.test(name) ? inner : this.conceal(inner, ...place, name),
    ]);
    return Object.fromEntries(entries);
  }

  private keep(value: string, place: string[]): string {
    const name = variableFor(place);
    this.variables[name] = value;
    return envPlaceholder(name);
  }
}
