import { hideSecret } from '@shared/hideSecret';

const secrets = new Set<string>();

const PLACEHOLDER_VALUES = new Set(['unconfigured', 'legacy-unused']);

export function rememberSecrets(values: Iterable<string | undefined>): void {
  for (const value of values) {
    if (value && !PLACEHOLDER_VALUES.has(value)) secrets.add(value);
  }
}

export function withoutSecrets(text: string): string {
  return [...secrets].reduce(hideSecret, text);
}

/** Writes one line. Never pass the text of a message, or the input or output of a tool. */
export function log(area: string, text: string): void {
  process.stdout.write(`${new Date().toISOString()} [${area}] ${withoutSecrets(text).replaceAll('\n', ' ')}\n`);
}
