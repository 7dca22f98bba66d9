/*
 * Opens the index of each agent in turn and closes it again; opening is the step that updates it,
 * or rebuilds it with `force`. Paths come from the environment, and the embeddings from the
 * defaults that all agents share.
 */
import { readFileSync } from 'node:fs';
import { isValidAgentId } from '@shared/cowork/agentId';
import { MAIN_AGENT_ID } from '@shared/runtime';
import { agentSettings } from '../config/agent';
import { parseConfig } from '../config/parseConfig';
import { embeddingsOf } from './embeddings';
import { MemoryIndex } from './MemoryIndex';

/** Updates or rebuilds the indexes of all agents. Works without a gateway. */
export async function indexMemories(force: boolean): Promise<void> {
  const { OPENCLAW_STATE_DIR: stateDir, OPENCLAW_CONFIG_PATH: configPath } = process.env;
  if (!stateDir || !configPath) throw new Error('OPENCLAW_STATE_DIR and OPENCLAW_CONFIG_PATH must be set');
  const variables = new Map(Object.entries(process.env).map(([name, value]) => [name, value ?? '']));
  const { config } = parseConfig(readFileSync(configPath, 'utf8'), variables);
  // Invalid ids are skipped. If none is left, the main agent is indexed.
  const listed = (config.agents?.list ?? []).map(({ id }) => id).filter(isValidAgentId);
  const embeddings = embeddingsOf(config.agents?.defaults?.memorySearch);
  for (const id of listed.length ? listed : [MAIN_AGENT_ID]) {
    const { workspace } = agentSettings(config, id, stateDir);
    const index = await MemoryIndex.open(stateDir, id, workspace, { force, embeddings });
    // Closed before the next one is opened, so one index is open at a time.
    index.close();
    process.stdout.write(`${id}: the memory index is up to date\n`);
  }
}
