// A change of the settings that changes nothing for the agent runtime, against reading the same files once and parsing
// and writing the configuration once.
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { compare, timed } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const { createMainBridge, createProtector, openCowork, Settings, SqliteStore, startAgents } = await loadSources(`
  export { startAgents } from '@main/app/agents';
  export { createMainBridge } from '@main/bridge';
  export { openCowork } from '@main/cowork';
  export { createProtector, Settings, SqliteStore } from '@main/storage';
`);

const print = console.log;
// Setup logs are silenced. The original is kept as `print`, so that results can still be shown
// later.
for (const method of ['log', 'info', 'warn', 'debug']) console[method] = () => {};

const userData = temporaryFolder();
const protector = createProtector(null);
const store = await SqliteStore.create(userData, protector);
/**
 * One temporary folder serves as every path, home and temp included, so the bench works on files
 * it made itself.
 */
const paths = { app: userData, resources: userData, userData, home: userData, temp: userData };

/**
 * 20 providers with 25 models each: 500 models go into the configuration.
 */
const providers = {};
for (let provider = 0; provider < 20; provider++) {
  const models = Array.from({ length: 25 }, (_, model) => ({
    id: `model-${provider}-${model}`,
    name: `Model ${model}`,
  }));
  providers[`custom_${provider}`] = {
    enabled: true,
    apiKey: `sk-${provider}`,
    baseUrl: `https://api${provider}.example.com/v1`,
    apiFormat: 'openai',
    models,
  };
}
// The default has to name a model made above: `model-0-0` of `custom_0` is the first of the first
// provider.
store.set('app_config', {
  model: { defaultModel: 'model-0-0', defaultModelProvider: 'custom_0' },
  providers,
});
/**
 * The parts of the main process that the agents are started with, reduced to a real store and
 * settings, a direct network and no windows. `handle` returns a function, so a caller that keeps
 * it for removal can still call it.
 */
const main = {
  shell: {
    app: { packaged: true, ready: true, version: '1', paths, on() {} },
    net: { fetch, setProxyMode() {}, resolveProxy: async () => 'DIRECT' },
  },
  store,
  settings: new Settings(store),
  protector,
  bridge: createMainBridge({ handle: () => () => {}, windows: { all: () => [] } }),
  mainWindow: { on() {} },
  onStop() {},
};
const cowork = openCowork(main).getCoworkStore();
// Counts from 1, so 19 agents are added, each with a prompt of 300 characters.
for (let agent = 1; agent < 20; agent++)
  cowork.createAgent({ name: `Agent ${agent}`, systemPrompt: 'Help. '.repeat(50) });
for (let skill = 0; skill < 100; skill++) {
  const folder = join(userData, 'SKILLs', `skill-${skill}`);
  mkdirSync(folder, { recursive: true });
  // Front matter with name and description, then 2,400 characters of body.
  const text = `---\nname: skill-${skill}\ndescription: Does thing ${skill}\n---\n\n${'Do it well. '.repeat(200)}`;
  writeFileSync(join(folder, 'SKILL.md'), text);
}

const { engine } = startAgents(main);
/**
 * The first sync writes the files, so that the measured ones find nothing left to change. A
 * failure stops the bench here, since otherwise it would time a sync that doesn't work.
 */
const first = await engine.syncOpenClawConfig({ reason: 'bench' });
if (!first.success) throw new Error(first.error);

const configPath = engine.getOpenClawEngineManager().getConfigPath();
/**
 * Listed after the first sync, when the written files exist. The recursive listing gives paths
 * relative to each folder, hence the join, and includes folders, which the filter removes because
 * they can't be read as text.
 */
const files = [engine.getOpenClawEngineManager().getStateDir(), join(userData, 'SKILLs')]
  .flatMap(folder => readdirSync(folder, { recursive: true }).map(name => join(folder, name)))
  .filter(file => statSync(file).isFile());

console.log = (...line) => print(...line);
await compare({
  name: `an apply that changes nothing (${files.length} files)`,
  limit: 3,
  rounds: 15,
  ours: async () => {
    // Silent just while the sync runs; the log is put back before returning, so that compare can
    // print its result.
    console.log = () => {};
    const time = await timed(() => engine.syncOpenClawConfig({ reason: 'bench' }));
    console.log = print;
    return time;
  },
  bare: () =>
    timed(() => {
      for (const file of files) readFileSync(file, 'utf8');
      // Written under another name, so the configuration stays as the sync left it and the next
      // round still has nothing to change.
      writeFileSync(join(userData, 'copy.json'), JSON.stringify(JSON.parse(readFileSync(configPath, 'utf8')), null, 2));
    }),
});
await engine.dispose();
store.close();
process.exit();
