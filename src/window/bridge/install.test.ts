// @vitest-environment happy-dom
import { webMethods } from '@shared/bridge/webMethods';
import { beforeAll, expect, test, vi } from 'vitest';
import installBridge, { type BridgeLink } from './install';

const answers: Record<string, unknown> = {};
const calls: unknown[][] = [];
const listeners = new Map<string, Set<(payload: unknown) => void>>();
const link: BridgeLink = {
  invoke: async (channel, ...args) => {
    calls.push([channel, ...args]);
    if (!(channel in answers)) throw new Error(`No handler for "${channel}".`);
    return answers[channel];
  },
  on: (channel, callback) => {
    const set = listeners.get(channel) ?? new Set();
    listeners.set(channel, set.add(callback));
    return () => set.delete(callback);
  },
  pathForFile: async file => `/files/${file.name}`,
  platform: 'linux',
  arch: 'x64',
  frameless: false,
};

beforeAll(() => installBridge(link));

test.each([
  ['agents:list', { success: true, agents: [1] }, () => window.desktopBridge.agents.list(), [], [1]],
  ['agents:list', { success: false, error: 'no' }, () => window.desktopBridge.agents.list(), [], undefined],
  [
    'agents:cleanupLegacyIdentityBlock',
    { success: false, result: { status: 'failed', error: 'inner' }, error: 'outer' },
    () => window.desktopBridge.agents.cleanupLegacyIdentityBlock('a'),
    ['a'],
    { status: 'failed', error: 'inner' },
  ],
  [
    'agents:cleanupLegacyIdentityBlock',
    undefined,
    () => window.desktopBridge.agents.cleanupLegacyIdentityBlock('a'),
    ['a'],
    { status: 'failed', error: 'Failed to clean legacy identity block' },
  ],
  [
    'cowork:subagent:list',
    { success: true, runs: [] },
    () => window.desktopBridge.cowork.listSubagentSessions('p'),
    [{ parentSessionId: 'p' }],
    { success: true, runs: [] },
  ],
  ['auth:exchange', null, () => window.desktopBridge.auth.exchange('c'), [{ code: 'c' }], null],
  [
    'im:dingtalk:instance:config:set',
    null,
    () => window.desktopBridge.im.setDingTalkInstanceConfig('i', { a: 1 }),
    ['i', { a: 1 }],
    null,
  ],
])('%s turns arguments and answer into the handler’s and back', async (channel, answer, call, args, expected) => {
  answers[channel] = answer;
  expect(await call()).toEqual(expected);
  expect(calls.at(-1)).toEqual([channel, ...args]);
});

test('a notice without a handler is no failure', async () => {
  expect(window.desktopBridge.window.minimize()).toBeUndefined();
  expect(calls.at(-1)).toEqual(['window:minimize']);
});

test('listeners hear the payload of their channel until they are removed', () => {
  const [first, second, chunk] = [vi.fn(), vi.fn(), vi.fn()];
  const removeFirst = window.desktopBridge.cowork.onOpenSessionFromNotification(first);
  window.desktopBridge.cowork.onOpenSessionFromNotification(second);
  window.desktopBridge.api.onStreamData('r1', chunk);
  removeFirst();
  for (const listener of listeners.get('cowork:session:openFromNotification')!) listener({ sessionId: 's' });
  for (const listener of listeners.get('api:stream:r1:data')!) listener('text');
  expect(first).not.toHaveBeenCalled();
  expect(second).toHaveBeenCalledWith({ sessionId: 's' });
  expect(chunk).toHaveBeenCalledWith('text');
});

test('nothing on the page can change the bridge', () => {
  expect(() => Object.assign(window, { desktopBridge: {} })).toThrow();
  expect(() => Object.assign(window.desktopBridge.store, { get: null })).toThrow();
});

test('a browser page reaches sessions and files, and no settings of the desktop', () => {
  const required = [
    'cowork.startSession',
    'cowork.setConfig',
    'agents.create',
    'agents.update',
    'dialog.saveInlineFile',
    ...[
      'dialog.readFileAsDataUrl',
      'dialog.statFile',
      'dialog.readTextFile',
      'shell.openPath',
      'shell.showItemInFolder',
    ],
    'artifact.createPreviewSession',
    'artifact.createOfficePreviewSession',
    'api.fetch',
  ];
  expect(required.filter(name => !webMethods.has(name))).toEqual([]);
  const closed =
    /^(im|scheduledTasks|mcp|appUpdate|autoLaunch|preventSleep|store\.(set|remove)|skills\.(set|delete|download))/;
  expect([...webMethods.keys()].filter(name => closed.test(name))).toEqual([]);
});
