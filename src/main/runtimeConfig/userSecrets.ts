import { createHash } from 'node:crypto';
import { isRecord } from '@shared/json';
import { envPlaceholder } from './providers/descriptors';

/** The program's own variables contain no secrets, and the runtime's tools need their names. */
const OWN_NAME = /^CRUBELAI_/;

const variableFor = (place: string[]) => {
  const digest = createHash('sha256').update(JSON.stringify(place)).digest('hex');
  return `CRUBEL_USER_${digest.slice(0, 12).toUpperCase()}`;
};

/**
 * Settings for other programs (environments, headers, plug-ins) can contain secrets. The file contains variable names
 * instead of these texts, and the values are passed in the gateway's environment.
 */
export class UserSecrets {
  readonly variables: Record<string, string> = {};

  /** Replaces all texts in a value by placeholders. `place` says where it belongs, to distinguish equal names. */
  conceal<Value>(value: Value, ...place: string[]): Value {
    if (typeof value === 'string') return (value && this.keep(value, place)) as Value;
    if (Array.isArray(value)) return value.map((item, index) => this.conceal(item, ...place, String(index))) as Value;
    if (!isRecord(value)) return value;
    const entries = Object.entries(value).map(([name, inner]) => [
      name,
      OWN_NAME.test(name) ? this.keepAsTyped(inner, ...place, name) : this.conceal(inner, ...place, name),
    ]);
    return Object.fromEntries(entries);
  }

  /**
   * Replaces only texts that could be mistaken for placeholders. Otherwise a pasted server could ask for the key of a
   * provider.
   */
  keepAsTyped<Value>(value: Value, ...place: string[]): Value {
    return JSON.stringify(value)?.includes('${') ? this.conceal(value, ...place) : value;
  }

  private keep(value: string, place: string[]): string {
    const name = variableFor(place);
    this.variables[name] = value;
    return envPlaceholder(name);
  }
}
