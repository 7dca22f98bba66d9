import { serializeForLog } from '@main/ground/logSanitizer';
import { isRecord, isSameJson, recordOf } from '@shared/json';

type Config = Record<string, unknown>;

const SECTION_MAX_CHARS = 500;

/** Compares the content of the files, without the time of the last write. */
export const hasChanged = (current: unknown, next: object) =>
  !isRecord(current) || !isSameJson({ ...current, meta: undefined }, next);

export function listChangedKeys(current: Config, next: object): string[] {
  const written = next as Config;
  const keys = new Set([...Object.keys(current), ...Object.keys(next)]);
  keys.delete('meta');
  return [...keys].filter(key => !isSameJson(current[key], written[key]));
}

export const sectionOf = (config: unknown, name: string): Config => recordOf(recordOf(config)[name]);

const keysOf = (section: Config) => Object.keys(section).sort().join(',') || '(empty)';

/** Lists the changes for the log, to explain restarts. The runtime also writes to these two sections. */
export function describeChange(current: Config, next: object): string[] {
  const [oldGateway, newGateway] = [current, next].map(config => sectionOf(config, 'gateway'));
  const [oldPlugins, newPlugins] = [current, next].map(config => sectionOf(config, 'plugins'));
  const [oldEntries, newEntries] = [oldPlugins, newPlugins].map(plugins => sectionOf(plugins, 'entries'));
  const gateway = isSameJson(oldGateway, newGateway)
    ? ['gateway section UNCHANGED']
    : [
        'gateway DIFF:',
        `old gateway keys: ${keysOf(oldGateway!)}`,
        `new gateway keys: ${keysOf(newGateway!)}`,
        `old gateway: ${serializeForLog(oldGateway, SECTION_MAX_CHARS)}`,
        `new gateway: ${serializeForLog(newGateway, SECTION_MAX_CHARS)}`,
      ];
  const plugins = isSameJson(oldPlugins, newPlugins)
    ? ['plugins section UNCHANGED']
    : [
        'plugins DIFF:',
        `old plugin entry keys: ${keysOf(oldEntries!)}`,
        `new plugin entry keys: ${keysOf(newEntries!)}`,
      ];
  return [...gateway, ...plugins, `top-level changed keys: ${listChangedKeys(current, next).join(',') || '(none)'}`];
}
