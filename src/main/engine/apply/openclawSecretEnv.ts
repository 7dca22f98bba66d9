const ENV_PLACEHOLDER_PATTERN = /\$\{([A-Z0-9_]+)\}/g;

/** The variables that a configuration names by placeholders. */
export function collectReferencedEnvVarNames(value: unknown): Set<string> {
  const source = typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
  return new Set(Array.from(source.matchAll(ENV_PLACEHOLDER_PATTERN), match => match[1]!));
}

/** The named variables in ascending order, so that equal maps serialise equally. */
export function pickReferencedSecretEnvVars(env: Record<string, string>, names: Set<string>): Record<string, string> {
  const picked = Object.keys(env).filter(name => names.has(name));
  return Object.fromEntries(picked.sort().map(name => [name, env[name]!]));
}
