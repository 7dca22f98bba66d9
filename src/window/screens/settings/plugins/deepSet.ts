import { recordOf, UNSAFE_OBJECT_KEYS } from '@shared/json';

/** Returns a changed copy of the record. An empty text removes the value at the dotted path. */
export function deepSet(record: Record<string, unknown>, path: string, value: unknown): Record<string, unknown> {
  const [name = '', ...rest] = path.split('.');
  if ([name, ...rest].some(part => UNSAFE_OBJECT_KEYS.includes(part))) return record;
  if (rest.length > 0) {
    const inner = record[name];
    return { ...record, [name]: deepSet(recordOf(inner), rest.join('.'), value) };
  }
  const { [name]: _removed, ...others } = record;
  return value === '' || value === undefined || value === null ? others : { ...record, [name]: value };
}
