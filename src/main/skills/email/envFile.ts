/*
 * Keeps a skill's settings as lines of KEY=value in its .env file. What formatEnv quotes and
 * escapes, parseEnv turns back into the same text, so the two must change together. A missing file
 * reads as no settings.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { t } from '../texts';

/** Only the user may read passwords. */
export const PRIVATE_FILE = 0o600;

/** Reads the settings of a skill. */
export function readEnvFile(skillDir: string): Record<string, string> {
  const file = path.join(skillDir, '.env');
  return fs.existsSync(file) ? parseEnv(fs.readFileSync(file, 'utf8')) : {};
}

export function writeEnvFile(skillDir: string, config: Record<string, string>): void {
  atomicWriteFile(path.join(skillDir, '.env'), formatEnv(config), PRIVATE_FILE);
}

export function parseEnv(text: string): Record<string, string> {
  const lines = text.split(/\r?\n/).map(line => line.trim());
  const pairs = lines
    .filter(line => line.includes('=') && !line.startsWith('#'))
    .map(line => {
      // Only the first equals sign divides, so "A=b=c" gives "b=c" for A. If a key is repeated,
      // the last line wins.
      const equals = line.indexOf('=');
      return [line.slice(0, equals).trim(), unquote(line.slice(equals + 1).trim())];
    });
  return Object.fromEntries(pairs);
}

function unquote(value: string): string {
  if (value.startsWith('"') && value.endsWith('"')) {
    // Quotes are restored before backslashes. The other way round, \\\" would end as a bare quote
    // and lose its backslash.
    return value.slice(1, -1).replaceAll('\\"', '"').replaceAll('\\\\', '\\');
  }
  return value.startsWith("'") && value.endsWith("'") ? value.slice(1, -1) : value;
}

export function formatEnv(config: Record<string, string>): string {
  const entries = Object.entries(config).filter(([key]) => key.trim());
  // It would set another key.
  if (entries.flat().some(text => /[\r\n]/.test(text))) throw new Error(t('skillErrValueWithLineBreak'));
  return `${entries.map(([key, value]) => `${key}=${quote(value)}`).join('\n')}\n`;
}

/**
 * Backslashes are doubled first, or those added before quotes would be doubled too. A value such
 * as a\b needs no quotes and is written unchanged, since reading unescapes only within double
 * quotes.
 */
const quote = (value: string) =>
  /[# "']/.test(value) ? `"${value.replaceAll('\\', '\\\\').replaceAll('"', '\\"')}"` : value;
