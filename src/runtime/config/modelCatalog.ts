/*
 * Derives a JSON file from the configured providers and saves it in the main agent's folder. Only
 * four fields of each model are copied, so the providers' keys don't get into it.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorText } from '@shared/errorText';
import { MAIN_AGENT_ID, type OpenClawConfig } from '@shared/runtime';
import { log } from '../log';
import { PRIVATE_DIR, replaceFile } from '../sessions/files';

/** Writes the models' context windows for the workbench, if they have changed. */
export function writeModelCatalog(stateDir: string, { models }: OpenClawConfig): void {
  const path = join(stateDir, 'agents', MAIN_AGENT_ID, 'agent', 'models.json');
  const providers = Object.entries(models?.providers ?? {}).map(([id, provider]) => [
    id,
    {
      models: (provider.models ?? []).map(({ id, name, contextWindow, maxTokens }) => ({
        id,
        name,
        contextWindow,
        maxTokens,
      })),
    },
  ]);
  const text = `${JSON.stringify({ providers: Object.fromEntries(providers) }, null, 2)}\n`;
  try {
    // The text is built the same way each time, so comparing it whole is enough to find a change.
    if (readText(path) === text) return;
    mkdirSync(dirname(path), { recursive: true, mode: PRIVATE_DIR });
    replaceFile(path, text);
  } catch (error) {
    // A failure is only logged, so the caller goes on without the list.
    log('config', `the list of models could not be written: ${errorText(error)}`);
  }
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    // A file that is missing or unreadable equals no text and is written anew.
    return undefined;
  }
}
