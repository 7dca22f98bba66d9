import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { AgentEnvironment } from './agentEnvironment';
import { CoworkLog } from './coworkLog';
import { askLoginShellPath } from './loginShell';
import { ensureElectronNodeShim } from './nodeShims';
import { appendEnvPath, mergeLoginShellPath, mergeNoProxyValue, withoutPackageManagerRun } from './pathList';
import { completeProxyVariables, parseProxyRule, SystemProxy } from './systemProxy';

let directory: string;
beforeAll(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'environment-'));
});
afterAll(() => fs.rmSync(directory, { recursive: true, force: true }));

const writeShell = (name: string, script: string) => {
  const file = path.join(directory, name);
  fs.writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return { ...(process.env as Record<string, string>), SHELL: file };
};

describe('path lists', () => {
  test('additions come first and each entry stands once', () => {
    expect(appendEnvPath('a:b', ['b', null, 'c'])).toBe('b:c:a');
    expect(appendEnvPath(undefined, [undefined])).toBeUndefined();
  });

  test.each([
    ['a desktop start gets the login entries first', '/usr/bin:/bin', '/opt/bin:/usr/bin', '/opt/bin:/usr/bin:/bin'],
    [
      'a terminal keeps its own order',
      '/venv/bin:/usr/bin:/opt/bin',
      '/opt/bin:/usr/bin',
      '/venv/bin:/usr/bin:/opt/bin',
    ],
    ['a silent shell changes nothing', '/usr/bin', null, '/usr/bin'],
  ])('%s', (_, inherited, login, expected) => expect(mergeLoginShellPath(inherited, login)).toBe(expected));

  test('loopback hosts join the bypass list once', () => {
    expect(mergeNoProxyValue(' 10.0.0.0/8 ,LOCALHOST', '')).toBe('10.0.0.0/8,LOCALHOST,127.0.0.1,::1');
  });

  test('what npm start put in goes, what the user has stays', () => {
    const env = {
      npm_execpath: '/npm',
      npm_config_cache: 'x',
      INIT_CWD: '/here',
      HOME: '/home',
      PATH: '/app/node_modules/.bin:/node_modules/.bin:/lib/npm/node-gyp-bin:/usr/bin:/mine/node_modules/.bin',
    };
    expect(withoutPackageManagerRun(env)).toEqual({ HOME: '/home', PATH: '/usr/bin:/mine/node_modules/.bin' });
    const ownPath = { PATH: '/mine/node_modules/.bin:/usr/bin' };
    expect(withoutPackageManagerRun(ownPath)).toEqual(ownPath);
  });
});

describe('login shell', () => {
  test('what profiles print is passed over', async () => {
    const env = writeShell('chatty', 'echo Welcome; PATH="/from/profile:$PATH"; export PATH; eval "$2"');
    expect(await askLoginShellPath(env)).toBe(`/from/profile:${process.env.PATH}`);
  });

  test('a shell that is missing, silent or endless gives none', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    expect(await askLoginShellPath({ SHELL: path.join(directory, 'missing') })).toBeNull();
    expect(await askLoginShellPath(writeShell('silent', 'exit 3'))).toBeNull();
    expect(await askLoginShellPath(writeShell('endless', 'yes'))).toBeNull();
  });

  test('a hanging shell is given up after five seconds, with all it started', async () => {
    const env = writeShell('hanging', `sleep 61.5 & echo $! > ${directory}/pid; wait`);
    expect(await askLoginShellPath(env)).toBeNull();
    const pid = Number(fs.readFileSync(path.join(directory, 'pid'), 'utf8'));
    // What has ended has no command line any more, even where nobody collects it.
    const commandLine = () => (fs.existsSync(`/proc/${pid}`) ? fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8') : '');
    await vi.waitFor(() => expect(commandLine()).toBe(''));
  });
});

describe('system proxy', () => {
  test.each([
    ['PROXY proxy.local:8080', 'http://proxy.local:8080'],
    [' https secure:443 ', 'https://secure:443'],
    ['SOCKS s:1', 'socks5://s:1'],
    ['SOCKS4 s:1', 'socks4://s:1'],
    ['HTTP://host:80/', 'http://host:80'],
    ['socks://host:80', 'socks://host:80'],
    ['DIRECT', null],
    ['PROXY a:1 PROXY b:2', null],
    ['http://user@host:80', null],
    ['http://host:80/path', null],
    ['PROXY [::1]:80', null],
  ])('%s means %s', (rule, url) => expect(parseProxyRule(rule)).toBe(url));

  test('a proxy without a scheme gets one', () => {
    const env = { http_proxy: ' 127.0.0.1:7890', HTTPS_PROXY: 'socks5://a:1', HTTP_PROXY: '', PATH: '/bin' };
    expect(completeProxyVariables(env)).toEqual({ http_proxy: 'http://127.0.0.1:7890' });
  });

  test('the first target with a proxy decides, and the own environment comes back', async () => {
    const env: NodeJS.ProcessEnv = { http_proxy: 'http://mine:1', NO_PROXY: 'intranet' };
    const answers = ['DIRECT', 'nonsense; PROXY system:2; DIRECT'];
    const proxy = new SystemProxy({ isReady: () => true, resolveProxy: async () => answers.shift()! }, env);
    const found = await proxy.resolveSystemProxyUrlForTargets(['https://a', 'https://b']);
    expect(found).toEqual({ proxyUrl: 'http://system:2', targetUrl: 'https://b' });
    proxy.applySystemProxyEnv(found.proxyUrl);
    expect(env).toMatchObject({ http_proxy: 'http://system:2', HTTPS_PROXY: 'http://system:2', NO_PROXY: 'intranet' });
    expect(proxy.getActiveSystemProxyUrl()).toBe('http://system:2');
    proxy.applySystemProxyEnv(null);
    expect(env).toEqual({ http_proxy: 'http://mine:1', NO_PROXY: 'intranet' });
  });

  test('the password of the own proxy is kept', () => {
    const env: NodeJS.ProcessEnv = { http_proxy: 'http://me:secret@mine:1' };
    const proxy = new SystemProxy({ isReady: () => true, resolveProxy: async () => '' }, env);
    proxy.applySystemProxyEnv('http://mine:1');
    expect(env.https_proxy).toBe('http://me:secret@mine:1');
    expect(proxy.getActiveSystemProxyUrl()).toBe('http://mine:1');
  });
});

test('the cowork log starts anew above five megabytes', () => {
  const log = new CoworkLog(path.join(directory, 'logs-test'));
  const file = log.getCoworkLogPath();
  fs.writeFileSync(file, 'x'.repeat(5 * 1024 * 1024));
  log.coworkLog('INFO', 'tag', 'still here');
  expect(fs.existsSync(`${file}.old`)).toBe(false);
  log.coworkLog('WARN', 'tag', 'new file');
  expect(fs.readFileSync(file, 'utf8')).toMatch(
    /^\[\d{4}-\d\d-\d\dT[\d:.]+[+-]\d\d:\d\d\] \[WARN\] \[tag\] new file\n$/,
  );
  expect(fs.existsSync(`${file}.old`)).toBe(true);
});

test('Windows gets batch files beside the scripts, for what comes with the program', () => {
  const [bin, npm] = ['shims', 'npm'].map(name => path.join(directory, name));
  fs.mkdirSync(npm!);
  fs.writeFileSync(path.join(npm!, 'npm-cli.js'), '');
  const log = new CoworkLog(directory);
  expect(ensureElectronNodeShim(bin!, npm!, 'win32', log)).toBe(bin);
  expect(fs.readdirSync(bin!).sort()).toEqual(['node', 'node.cmd', 'npm', 'npm.cmd']);
  const call = '"%~dp0node.cmd" "%CRUBELAI_NPM_BIN_DIR%\\npm-cli.js" %*';
  expect(fs.readFileSync(path.join(bin!, 'npm.cmd'), 'utf8')).toBe(`@echo off\r\n${call}\r\n`);
});

test('the gateway gets working node shims and no key of the model', async () => {
  const environment = new AgentEnvironment({
    place: { platform: process.platform, packaged: false, app: directory, resources: directory, userData: directory },
    systemProxy: new SystemProxy({ isReady: () => false, resolveProxy: async () => 'DIRECT' }),
    getCurrentApiConfig: () => ({
      apiKey: 'sk-hidden',
      baseURL: 'http://127.0.0.1:1',
      model: 'm',
      apiType: 'anthropic',
    }),
  });
  const gateway = await environment.getGatewayEnv('/commands');
  expect(gateway.PATH!.split(':')[0]).toBe('/commands');
  expect(gateway.SKILLS_ROOT).toBe(path.join(directory, 'SKILLs'));
  expect(JSON.stringify(gateway)).not.toContain('sk-hidden');
  expect((await environment.getEnhancedEnv()).ANTHROPIC_API_KEY).toBe('sk-hidden');

  const shim = path.join(directory, 'cowork', 'bin', 'node');
  expect(gateway.PATH!.split(':').at(-1)).toBe(path.dirname(shim));
  expect(execFileSync(shim, ['-p', '6 * 7'], { env: gateway, encoding: 'utf8' })).toBe('42\n');
});
