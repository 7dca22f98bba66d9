const secrets = new Set<string>();

/** Replacing shorter values would damage ordinary words. */
const MIN_SECRET_CHARS = 8;
const PLACEHOLDER_VALUES = new Set(['unconfigured', 'legacy-unused']);

export function rememberSecrets(values: Iterable<string | undefined>): void {
  for (const value of values) {
    if (value && value.length >= MIN_SECRET_CHARS && !PLACEHOLDER_VALUES.has(value)) secrets.add(value);
  }
}

export function withoutSecrets(text: string): string {
  let clean = text;
  for (const secret of secrets) if (clean.includes(secret)) clean = clean.replaceAll(secret, '***');
  return clean;
}

/** Writes one line. Never pass the text of a message, or the input or output of a tool. */
export function log(area: string, text: string): void {
  process.stdout.write(`${new Date().toISOString()} [${area}] ${withoutSecrets(text).replaceAll('\n', ' ')}\n`);
}
