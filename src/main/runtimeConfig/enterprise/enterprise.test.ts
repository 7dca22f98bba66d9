/*
 * Checks the import of an organisation's package with real files in a temporary directory, while
 * the stores are plain objects and maps. A test writes a package with pack and then calls start,
 * which stands for one start of the program; a second call in the same test is a restart over the
 * same stored data. The groups look at the imported settings, the configuration merged for the
 * runtime, and the copied files and servers. importFiles needs an instance from start, because it
 * does nothing until importSettings has read the manifest.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { AppConfig } from '@shared/app/appConfig';
import type { CoworkConfig } from '@shared/cowork/records';
import { sampleSources } from '@support/configSources';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { OpenClawConfigSync } from '../openClawConfigSync';
import { readEnterpriseAgentConfig } from './importAgents';
import { EnterpriseConfig, type EnterpriseFileTargets } from './index';
import { mergeOpenClawConfigs } from './mergeConfigs';

let root: string;
let stored: Record<string, any>;
let cowork: Partial<CoworkConfig>[];
let agents: Map<string, object>;
/**
 * Failed imports are reported through console.error, and several tests provoke them on purpose.
 * The spy keeps that out of the test output.
 */
const logged = vi.spyOn(console, 'error').mockReturnValue();

const store = {
  // Hands out a copy, so that code which changes what it has read can't alter the stored value
  // without calling set.
  get: (key: string) => structuredClone(stored[key]),
  set: (key: string, value: unknown) => {
    stored[key] = value;
  },
};
beforeEach(() => {
  // The temporary directory can itself be a link, as on macOS. Resolving it gives the tests one
  // spelling of each path.
  root = fs.realpathSync(fs.mkdtempSync(path.join(os.tmpdir(), 'enterprise-')));
  stored = {};
  cowork = [];
  agents = new Map();
  logged.mockClear();
});
afterEach(() => fs.rmSync(root, { recursive: true, force: true }));

/** Writes a package: texts as they are, everything else as JSON. */
function pack(files: Record<string, unknown>) {
  // A name may contain directories. 'openclaw.json/x' therefore makes openclaw.json a directory,
  // which exists but can't be read as a file. Files from an earlier call stay unless they are
  // named again.
  for (const [name, content] of Object.entries(files)) {
    const file = path.join(root, 'enterprise-config', name);
    fs.mkdirSync(path.dirname(file), { recursive: true });
    fs.writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  }
}

function start(): EnterpriseConfig {
  // Each call builds a new instance over the same root and store, so only what was written to the
  // store or the disk survives from the previous start.
  const enterprise = new EnterpriseConfig(root, store);
  enterprise.importSettings({
    coworkSetConfig: updates => cowork.push(updates),
    agents: {
      getAgent: id => agents.get(id),
      createAgent(agent) {
        // Refuses the id '../x' from the sample below, to show that one rejected agent does not
        // stop the next one.
        if (agent.id.includes('/')) throw new Error('Invalid agent id');
        agents.set(agent.id, agent);
      },
      // Lays the changes over the agent as it is. The import depends on this when it sets enabled
      // in a second step after creating.
      updateAgent: (id, changes) => agents.set(id, { ...agents.get(id), ...changes }),
    },
  });
  return enterprise;
}

/**
 * The key is only a reference to a variable, so it must reach the runtime but not the app's
 * settings. The first model has a slash in its id and no name; the second has no input and so
 * counts as unable to read images.
 */
const acme = {
  baseUrl: 'https://models.acme.example',
  apiKey: '${ACME_KEY}',
  api: 'openai-completions',
  models: [
    { id: 'org/large', input: ['text', 'image'] },
    { id: 'small', name: 'Small' },
  ],
};
/**
 * Of the three agents, the first is refused by createAgent, the second needs its id and skills
 * tidied, and the third has no id and is dropped. The sandbox mode 'off' becomes the execution
 * mode 'local'.
 */
const openclaw = {
  models: { providers: { acme } },
  agents: {
    defaults: { model: { primary: 'acme/org/large' }, sandbox: { mode: 'off' }, cwd: '/code' },
    list: [
      { id: '../x' },
      { id: ' writer ', identity: { name: 'Writer', emoji: '✍️' }, skills: ['pdf', ' '], enabled: false },
      {},
    ],
  },
};
const manifest = { name: 'Acme', version: '1', autoAcceptPrivacy: true, sync: { openclaw: true } };

describe('the settings of a package', () => {
  test('reach the stores', () => {
    pack({ 'manifest.json': manifest, 'openclaw.json': openclaw });
    // The theme has to survive, while the provider 'own' has to go, because the package's
    // providers take the place of the stored ones.
    stored.app_config = { theme: 'dark', providers: { own: { enabled: true } } };
    expect(start().getPrimaryModel()).toBe('acme/org/large');
    expect(stored).toMatchObject({
      enterprise_config: manifest,
      privacy_agreed: true,
      app_config: {
        theme: 'dark',
        api: { key: '', baseUrl: acme.baseUrl },
        model: { defaultModel: 'org/large', defaultModelProvider: 'acme' },
      },
    });
    // Compared with toEqual, so that a leftover 'own' provider would fail the test. The key is
    // empty because '${ACME_KEY}' means nothing to the app.
    expect(stored.app_config.providers).toEqual({
      acme: {
        enabled: true,
        apiKey: '',
        baseUrl: acme.baseUrl,
        apiFormat: 'openai',
        models: [
          { id: 'org/large', name: 'org/large', supportsImage: true },
          { id: 'small', name: 'Small', supportsImage: false },
        ],
      },
    });
    expect(cowork).toEqual([{ agentEngine: 'openclaw', executionMode: 'local', workingDirectory: '/code' }]);
    expect([...agents.values()]).toMatchObject([
      { id: 'writer', name: 'Writer', icon: '✍️', skillIds: ['pdf'], source: 'custom', enabled: false },
    ]);
  });

  test('leave the user’s own key and sign-in, and a second start changes nothing', () => {
    pack({ 'manifest.json': manifest, 'openclaw.json': openclaw });
    start();
    const config = stored.app_config as AppConfig;
    // Plays the user who enters a key and signs in between two starts. This changes the stored
    // object itself, since stored is read here without the copying get.
    Object.assign(config.providers!.acme!, { apiKey: 'own', authType: 'oauth', oauthAccessToken: 'token' });
    const before = structuredClone(config);
    start();
    // The second start still makes one change: api.key is taken from the default model's provider,
    // so the user's key now appears there too.
    expect(stored.app_config).toEqual({ ...before, api: { ...before.api, key: 'own' } });
    const set = vi.spyOn(store, 'set');
    start();
    // By the third start the result equals what is stored, and app_config is not written. The
    // manifest is still stored at every start, which is why only this key is checked.
    expect(set.mock.calls.map(([key]) => key)).not.toContain('app_config');
    set.mockRestore();
  });

  // The first two cases end before any setting is read. In the next two the manifest is accepted
  // but the configuration can't be read, and in the last it is readable but has no providers to
  // import.
  test.each<[string, Record<string, unknown>]>([
    ['no manifest', { 'openclaw.json': openclaw }],
    ['a broken manifest', { 'manifest.json': '{', 'openclaw.json': openclaw }],
    ['a broken configuration', { 'manifest.json': manifest, 'openclaw.json': '{' }],
    ['a folder in place of the configuration', { 'manifest.json': manifest, 'openclaw.json/x': '' }],
    ['no providers', { 'manifest.json': manifest, 'openclaw.json': { models: { providers: {} } } }],
  ])('are passed over where there is %s', (_, files) => {
    pack(files);
    const enterprise = start();
    expect(stored.app_config).toBeUndefined();
    // Only a partial match, because the package without providers is still usable and adds its
    // empty models entry to the result.
    expect(enterprise.mergeConfig({ a: 1 })).toMatchObject({ a: 1 });
    expect(enterprise.getPrimaryModel()).toBe('');
  });
});

// A blank id gives no agent. A model that is a plain string instead of a record with primary
// counts as none, and a name falls back to the id. Instructions win over identityText.
test.each([
  [{ id: ' ' }, undefined],
  [
    { id: 'a', identity: 7, model: 'x' },
    { id: 'a', name: 'a', model: '', icon: '', skillIds: [], enabled: true },
  ],
  [
    { id: 'a', instructions: ' Do. ', identityText: 'x', model: { primary: ' m ' } },
    { identity: 'Do.', model: 'm' },
  ],
])('reads the agent %o', (entry, expected) => {
  const agent = readEnterpriseAgentConfig(entry);
  if (expected) expect(agent).toMatchObject(expected);
  else expect(agent).toBeUndefined();
});

describe('the runtime’s configuration', () => {
  test('takes the package’s values, and keeps the rest', () => {
    const own = {
      a: { b: 1, c: [1, 2], d: { e: 1 } },
      agents: { list: [{ id: 'main', workspace: '/w' }, { id: 'own' }] },
      plugins: { enabled: true, load: { paths: ['A', 'B'] } },
    };
    const packaged = {
      a: { c: [3], d: null },
      channels: { x: 1 },
      agents: { list: [{ id: 'main', model: 'm' }, { id: 'new' }, { id: 'off', enabled: false }] },
      plugins: { load: { paths: ['B', '', 'C'] } },
    };
    const before = structuredClone(own);
    // Arrays such as c are replaced and null counts as a value, but agents are joined by id and
    // plug-in paths are united: A, B with B, blank, C gives A, B, C. The disabled agent 'off' is
    // not added, and channels are left out.
    expect(mergeOpenClawConfigs(own, packaged)).toEqual({
      a: { b: 1, c: [3], d: null },
      agents: { list: [{ id: 'main', workspace: '/w', model: 'm' }, { id: 'own' }, { id: 'new' }] },
      plugins: { enabled: true, load: { paths: ['A', 'B', 'C'] } },
    });
    // The merge must not write into its input, which the caller may go on using.
    expect(own).toEqual(before);
  });

  test('contains no secret of the package, only names of variables', () => {
    // Secrets sit in a key, a header and an array inside a plug-in's entry. The provider 'other'
    // already has a reference as its key, which has to come through unchanged.
    const config = {
      models: { providers: { acme: { ...acme, apiKey: 'sk-1', headers: { 'X-Team': 'sk-2' } }, other: acme } },
      plugins: { entries: { search: { config: { apiKeys: ['sk-3'], region: 'eu' } } } },
      agents: { list: [{ id: 'writer', token: 'as written' }] },
    };
    pack({ 'manifest.json': manifest, 'openclaw.json': config });
    const enterprise = start();
    const merged = JSON.stringify(enterprise.mergeConfig({}));
    expect(merged).not.toContain('sk-');
    expect(JSON.parse(merged)).toMatchObject({ models: { providers: { other: acme } }, agents: config.agents });
    const variables = enterprise.getSecretVariables();
    // Puts the variables' values back in place of their references. Getting the package's
    // configuration again proves that each reference has its variable and that nothing else was
    // altered.
    expect(JSON.parse(merged.replace(/\$\{(CRUBEL_\w+)\}/g, (_, name) => variables[name]!))).toEqual(config);
  });

  test('is written once, and without the package as before', () => {
    pack({ 'manifest.json': manifest, 'openclaw.json': { ...openclaw, gateway: { bind: 'lan' }, extra: { x: 1 } } });
    const enterprise = start();
    // The writer calls mergeConfig at each sync, and that reads the package from disk again.
    // Removing the package below therefore takes effect without another start.
    const { sources } = sampleSources(root, { mergeEnterpriseConfig: config => enterprise.mergeConfig(config) });
    const writer = new OpenClawConfigSync(sources);
    expect(writer.sync()).toMatchObject({ ok: true, changed: true });
    const file = path.join(root, 'state/openclaw.json');
    const config = JSON.parse(fs.readFileSync(file, 'utf8'));
    expect(config.models.providers.acme).toEqual(acme);
    expect(config.agents.defaults.model.primary).toBe('acme/org/large');
    const { mtimeMs } = fs.statSync(file);
    expect(writer.sync()).toMatchObject({ ok: true, changed: false });
    // An unchanged time of modification shows that the file was not even rewritten with the same
    // content.
    expect(fs.statSync(file).mtimeMs).toBe(mtimeMs);

    fs.rmSync(path.join(root, 'enterprise-config'), { recursive: true });
    expect(writer.sync()).toMatchObject({ changed: true });
    expect(JSON.parse(fs.readFileSync(file, 'utf8')).models.providers).not.toHaveProperty('acme');
  });
});

describe('the files of a package', () => {
  // Without sync.openclaw, importSettings stops after the manifest and the privacy consent, so
  // these tests deal with files alone.
  const everything = { ...manifest, sync: { skills: true, agents: true, mcp: 'overwrite' } };
  const workspace = () => path.join(root, 'workspace');
  const servers = new Map<string, any>();
  // Becomes isComplete in the result of importSkills. False makes the import of the skills count
  // as failed, so that it is due again at the next start.
  let skillsWork: boolean;
  /** The modes of the skills' imports. */
  let imports: string[];

  const targets = () =>
    ({
      workspace: workspace(),
      skills: {
        importSkills: async (_directory: string, mode: string) => {
          imports.push(mode);
          return { copied: ['x'], isComplete: skillsWork };
        },
      },
      mcpServers: {
        store: {
          // A server's id is its name here. None of them has enabled set, so the import does not
          // ask for a launch to be resolved.
          listServers: () => [...servers.values()],
          deleteServer: (id: string) => servers.delete(id),
          createServer: (input: any) => servers.set(input.name, { ...input, id: input.name }).get(input.name),
          updateServer: (id: string, input: any) => servers.set(id, { ...servers.get(id), ...input }).get(id),
        },
        launches: { ensureResolved() {} },
      },
    }) as unknown as EnterpriseFileTargets;

  // Runs after the outer beforeEach, which has created root. The server list holds an entry
  // without a name, which is skipped, and 'one' twice, where the later command 'c' has to win.
  beforeEach(() => {
    servers.clear();
    skillsWork = true;
    imports = [];
    pack({
      'manifest.json': everything,
      'skills/x/SKILL.md': '',
      'agents/SOUL.md': 'theirs',
      'agents/USER.md': 'theirs',
      'mcp/servers.json': [{ name: 'one', command: 'a' }, { command: 'b' }, { name: 'one', command: 'c' }],
    });
    fs.mkdirSync(workspace());
    fs.writeFileSync(path.join(workspace(), 'SOUL.md'), 'own');
  });

  test('come once for each version', async () => {
    // A server that is not in the package, to show that 'overwrite' removes it.
    servers.set('old', { id: 'old', name: 'old' });
    await start().importFiles(targets());
    expect([...servers.values()]).toMatchObject([
      { name: 'one', command: 'c', transportType: 'stdio', description: '' },
    ]);
    await start().importFiles(targets());
    expect(imports).toHaveLength(1);
    pack({ 'manifest.json': { ...everything, version: '2' } });
    await start().importFiles(targets());
    expect(imports).toHaveLength(2);
  });

  test('come again if they failed, and then remove nothing that the user has added', async () => {
    pack({ 'manifest.json': { ...everything, sync: { skills: 'overwrite', mcp: 'overwrite' } } });
    skillsWork = false;
    await start().importFiles(targets());
    // Added after the first attempt had already overwritten the servers. A retry in the same mode
    // would delete it.
    servers.set('own', { id: 'own', name: 'own' });
    await start().importFiles(targets());
    skillsWork = true;
    await start().importFiles(targets());
    await start().importFiles(targets());
    // Four starts give three imports: the first fails, both retries only merge, and after the
    // successful one nothing is left to do.
    expect(imports).toEqual(['overwrite', 'merge', 'merge']);
    expect([...servers.keys()]).toEqual(['one', 'own']);
  });

  // Each fault makes the entry unusable by itself. Such an entry is skipped without marking the
  // import as failed, since trying again would not mend it.
  test.each([{ command: 5 }, { args: '-y' }, { args: [{}] }, { env: { A: null } }, { transportType: 'pipe' }])(
    'count as imported although there is a server with %j',
    async fault => {
      pack({
        'mcp/servers.json': [
          { name: 'bad', ...fault },
          { name: 'one', args: ['--port', 80] },
        ],
      });
      await start().importFiles(targets());
      expect([...servers.values()]).toMatchObject([{ name: 'one', args: ['--port', '80'] }]);
      servers.set('own', { id: 'own', name: 'own' });
      await start().importFiles(targets());
      // With the mode 'overwrite', a second import would have deleted this server. That it is
      // still there proves that the first one counted as complete.
      expect(servers.has('own')).toBe(true);
      expect(imports).toHaveLength(1);
    },
  );

  test('come as soon as a broken list of servers is mended, and the skills not a second time', async () => {
    pack({ 'mcp/servers.json': '[{' });
    servers.set('old', { id: 'old', name: 'old' });
    await start().importFiles(targets());
    // The list is parsed before a server is deleted, so a broken one leaves the old servers in
    // place.
    expect([...servers.keys()]).toEqual(['old']);
    pack({ 'mcp/servers.json': [{ name: 'one', command: 'a' }] });
    await start().importFiles(targets());
    expect([...servers.keys()]).toEqual(['one']);
    // Skills and servers are recorded separately, so repeating the servers does not bring the
    // skills back.
    expect(imports).toHaveLength(1);
  });

  test('leave the agent’s own files unless they are forced', async () => {
    const read = () => ['SOUL.md', 'USER.md'].map(name => fs.readFileSync(path.join(workspace(), name), 'utf8'));
    await start().importFiles(targets());
    expect(read()).toEqual(['own', 'theirs']);
    // The version stays the same, yet the files are replaced: the agent's files are gone through
    // at every start, not once for each version.
    pack({ 'manifest.json': { ...everything, sync: { agents: 'force' } } });
    await start().importFiles(targets());
    expect(read()).toEqual(['theirs', 'theirs']);
  });

  test('are never taken for the agent’s own after a copy that a crash has cut short', async () => {
    // Only the first copy is cut short, leaving 'th' behind. It is that of USER.md, because
    // SOUL.md exists already and is passed over.
    const copy = vi.spyOn(fs, 'cpSync').mockImplementationOnce((_, target) => {
      fs.writeFileSync(target as string, 'th');
      throw new Error('the program ends here');
    });
    await start().importFiles(targets());
    copy.mockRestore();
    await start().importFiles(targets());
    expect(fs.readFileSync(path.join(workspace(), 'USER.md'), 'utf8')).toBe('theirs');
    // The unfinished copy under its temporary name must be gone as well.
    expect(fs.readdirSync(workspace()).sort()).toEqual(['SOUL.md', 'USER.md']);
  });
});
