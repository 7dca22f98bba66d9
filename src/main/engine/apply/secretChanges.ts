import fs from 'node:fs';
import { gwDiagTs } from '@main/ground/localTime';
import { isSameJson } from '@shared/json';

type Secrets = Record<string, string>;

/**
 * Whether a secret that the configuration refers to has changed. Then the gateway needs a restart, because its
 * environment can't be changed.
 */
export function haveSecretsChanged(configPath: string, previous: Secrets, next: Secrets): boolean {
  let before = previous;
  let after = next;
  try {
    const referenced = collectReferencedEnvVarNames(fs.readFileSync(configPath, 'utf8'));
    before = pickReferencedSecretEnvVars(previous, referenced);
    after = pickReferencedSecretEnvVars(next, referenced);
  } catch (error) {
    console.warn('[OpenClawConfigSync] failed to inspect referenced secret env vars, comparing all secrets:', error);
  }
  const changed = !isSameJson(before, after);
  if (changed) logNames(before, after);
  else {
    const [count, total] = [Object.keys(after).length, Object.keys(next).length];
    console.log(`${gwDiagTs()} secretEnvVars unchanged (${count}/${total} referenced keys)`);
  }
  return changed;
}

function logNames(before: Secrets, after: Secrets): void {
  console.log(`${gwDiagTs()} SECRET ENV VARS CHANGED!`);
  const lists = {
    added: Object.keys(after).filter(name => !(name in before)),
    removed: Object.keys(before).filter(name => !(name in after)),
    modified: Object.keys(after).filter(name => name in before && before[name] !== after[name]),
  };
  for (const [kind, names] of Object.entries(lists)) {
    if (names.length) console.log(`${gwDiagTs()} secretEnvVars ${kind}: ${names.join(', ')}`);
  }
}

const ENV_PLACEHOLDER_PATTERN = /\$\{([A-Z0-9_]+)\}/g;

/** Returns the variables named in placeholders. */
export function collectReferencedEnvVarNames(value: unknown): Set<string> {
  const source = typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
  return new Set(Array.from(source.matchAll(ENV_PLACEHOLDER_PATTERN), match => match[1]!));
}

/** Returns these variables in a fixed order, so that they can be compared as JSON. */
export function pickReferencedSecretEnvVars(env: Record<string, string>, names: Set<string>): Record<string, string> {
  const picked = Object.keys(env).filter(name => names.has(name));
  return Object.fromEntries(picked.sort().map(name => [name, env[name]!]));
}
