import { rememberSecrets } from './log';

export interface GatewayEnvironment {
  home: string;
  stateDir: string;
  configPath: string;
  token: string;
  /** Where the user's sign-in to ChatGPT is. */
  codexHome?: string;
  /** Values for the placeholders in the configuration. */
  variables: ReadonlyMap<string, string>;
}

const isSecretName = (name: string) => name.startsWith('CRUBEL_') || name === 'OPENCLAW_GATEWAY_TOKEN';

/**
 * Reads the gateway's variables and removes them from the environment, so that commands of the agent can't see them.
 */
export function takeEnvironment(env: NodeJS.ProcessEnv = process.env): GatewayEnvironment {
  const need = (name: string) => {
    const value = env[name]?.trim();
    if (!value) throw new Error(`${name} is not set`);
    return value;
  };
  const taken = {
    home: need('OPENCLAW_HOME'),
    stateDir: need('OPENCLAW_STATE_DIR'),
    configPath: need('OPENCLAW_CONFIG_PATH'),
    token: need('OPENCLAW_GATEWAY_TOKEN'),
    codexHome: env.CODEX_HOME,
    variables: new Map(Object.entries(env).filter((entry): entry is [string, string] => entry[1] !== undefined)),
  };
  const secretNames = Object.keys(env).filter(isSecretName);
  rememberSecrets(secretNames.map(name => env[name]));
  // Without `CODEX_HOME` the user's own tools keep to their own sign-in.
  for (const name of [...secretNames, 'CODEX_HOME', 'NODE_COMPILE_CACHE', 'OPENCLAW_PARENT_PID']) delete env[name];
  return taken;
}
