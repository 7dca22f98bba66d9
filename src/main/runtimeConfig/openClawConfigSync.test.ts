import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { sampleSources } from '@support/configSources';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { OpenClawConfigSync } from './openClawConfigSync';

const SAMPLE = path.join(import.meta.dirname, '../../../tests/support/openclaw.sample.json');

let root: string;
let configPath: string;
beforeEach(() => {
  root = fs.realpathSync(fs.mkdtempSync(path.join(os.tmpdir(), 'config-')));
  configPath = path.join(root, 'state/openclaw.json');
});
afterEach(() => fs.rmSync(root, { recursive: true, force: true }));

const read = () => fs.readFileSync(configPath, 'utf8');
const parsed = () => JSON.parse(read());

describe('the runtime’s configuration', () => {
  test('is written as the runtime expects it, for its owner alone', async () => {
    const writer = new OpenClawConfigSync(sampleSources(root).sources);
    expect(writer.sync()).toMatchObject({ ok: true, changed: true });
    const text = read()
      .replaceAll(root, '/data')
      .replace(/,\n {2}"meta": \{[^}]*\}/, '');
    await expect(text).toMatchFileSnapshot(SAMPLE);
    expect(fs.statSync(configPath).mode & 0o777).toBe(0o600);
    expect(fs.readdirSync(path.dirname(configPath)).filter(name => name.includes('.tmp'))).toEqual([]);
  });

  test('holds no secret, and every variable that it names has a value', () => {
    const writer = new OpenClawConfigSync(sampleSources(root).sources);
    writer.sync();
    const text = read();
    const variables = writer.collectSecretEnvVars();
    expect(Object.values(variables)).toEqual(expect.arrayContaining(['sk-deepseek', 'mcp-secret', 'plugin-secret']));
    expect(Object.values(variables).filter(value => text.includes(value))).toEqual([]);
    const named = [...text.matchAll(/\$\{(\w+)\}/g)].map(match => match[1]!);
    expect(named.filter(name => !(name in variables))).toEqual(['OPENCLAW_GATEWAY_TOKEN']);
  });

  test('tells the log no password that an address holds', () => {
    const { sources, settings } = sampleSources(root);
    settings.providers.deepseek.baseUrl = 'https://me:a-password@relay.example.com';
    const info = vi.spyOn(console, 'info').mockReturnValue();
    new OpenClawConfigSync(sources).sync();
    const logged = info.mock.calls.join('\n');
    info.mockRestore();
    expect(logged).toContain('relay.example.com');
    expect(logged).not.toContain('a-password');
  });

  test('stays untouched while nothing changes, and keeps what the runtime adds', () => {
    const { sources } = sampleSources(root);
    const writer = new OpenClawConfigSync(sources);
    writer.sync();
    const seeded = parsed();
    seeded.gateway = { bind: 'loopback', ...seeded.gateway };
    seeded.plugins.entries.own = { enabled: true };
    seeded.other = 1;
    fs.writeFileSync(configPath, JSON.stringify(seeded));
    expect(writer.sync()).toMatchObject({ changed: true, changedTopLevelKeys: ['other'] });
    expect(parsed()).toMatchObject({ gateway: { bind: 'loopback' }, plugins: { entries: { own: { enabled: true } } } });

    const before = read();
    expect(writer.sync()).toMatchObject({ ok: true, changed: false });
    expect(read()).toBe(before);
  });

  test('asks for a restart when the servers change, and for none when a model is added', () => {
    const { sources, settings } = sampleSources(root);
    const writer = new OpenClawConfigSync(sources);
    writer.sync();
    settings.providers.deepseek.models.push({ id: 'new', name: 'New' });
    const added = writer.sync();
    expect(added).toMatchObject({ changed: true, changedTopLevelKeys: ['models', 'agents'] });
    expect(added.restartImpact).toBeUndefined();
    sources.getResolvedMcpServers = () => [];
    expect(writer.sync()).toMatchObject({ restartImpact: 'restart' });
  });

  test('settles at once when a model needs the compatibility plug-in, and drops the plug-in with the model', () => {
    const { sources, settings } = sampleSources(root);
    settings.providers.custom_1 = { ...settings.providers.deepseek, models: [{ id: 'kimi-k3', name: 'K3' }] };
    const writer = new OpenClawConfigSync(sources);
    expect(writer.sync()).toMatchObject({ changed: true, restartImpact: 'restart' });
    expect(parsed().models.providers.custom_1.api).toBe('crubel-model-compat');
    expect(writer.sync()).toMatchObject({ ok: true, changed: false });
    delete settings.providers.custom_1;
    expect(writer.sync()).toMatchObject({ changed: true, restartImpact: 'restart' });
    expect(parsed().plugins.entries).not.toHaveProperty('crubel-model-compat');
    expect(parsed().plugins.allow).not.toContain('crubel-model-compat');
  });

  test('holds only the gateway while no model is set up', () => {
    const { sources, settings } = sampleSources(root);
    settings.providers = {};
    const writer = new OpenClawConfigSync(sources);
    expect(writer.sync()).toMatchObject({ ok: true, changed: true });
    expect(Object.keys(parsed())).toEqual(['gateway', 'meta']);
    expect(writer.sync()).toMatchObject({ ok: true, changed: false });
    expect(fs.existsSync(path.join(root, 'state/workspace-main/AGENTS.md'))).toBe(true);
  });

  test('keeps every other provider when the default one lost its key', () => {
    const { sources, settings } = sampleSources(root);
    settings.model = { defaultModel: 'claude-sonnet-4.6', defaultModelProvider: 'custom_0' };
    settings.providers.custom_0.apiKey = '';
    new OpenClawConfigSync(sources).sync();
    expect(parsed()).toMatchObject({ agents: { defaults: { model: { primary: '' } } } });
    expect(Object.keys(parsed().models.providers)).toEqual(['deepseek', 'ollama']);
  });

  test('replaces a file that is no JSON', () => {
    fs.mkdirSync(path.dirname(configPath), { recursive: true });
    fs.writeFileSync(configPath, '{"gateway": {}}}');
    expect(new OpenClawConfigSync(sampleSources(root).sources).sync().ok).toBe(true);
    expect(parsed().gateway.mode).toBe('local');
  });

  test('says what went wrong when it cannot be written, and leaves the old file', () => {
    fs.mkdirSync(configPath, { recursive: true });
    expect(new OpenClawConfigSync(sampleSources(root).sources).sync()).toMatchObject({
      ok: false,
      changed: false,
      error: expect.stringContaining('openclaw.json'),
    });
  });
});

test('gives each agent a workspace, and none to an id that would leave the directory', () => {
  new OpenClawConfigSync(sampleSources(root).sources).sync();
  expect(fs.readdirSync(path.join(root, 'state')).sort()).toEqual([
    'openclaw.json',
    'workspace-helper',
    'workspace-main',
  ]);
  expect(fs.readFileSync(path.join(root, 'state/workspace-helper/SOUL.md'), 'utf8')).toBe('Help.\n');
});

test('points stored sessions at their agent’s model and lets channels run commands', () => {
  const { sources } = sampleSources(root);
  const file = path.join(root, 'state/agents/helper/sessions/sessions.json');
  const managed = 'agent:helper:crubelai:1';
  const channel = 'agent:helper:telegram:direct:42';
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, JSON.stringify({ [managed]: { modelProvider: 'old', model: 'x' }, [channel]: { a: 1 } }));
  const writer = new OpenClawConfigSync(sources);
  expect(writer.sync().changed).toBe(true);
  expect(JSON.parse(fs.readFileSync(file, 'utf8'))).toEqual({
    [managed]: { modelProvider: 'ollama', model: 'small' },
    [channel]: { a: 1, execSecurity: 'full' },
  });
  expect(writer.sync().changed).toBe(false);
});
