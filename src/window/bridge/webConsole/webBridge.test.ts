// @vitest-environment happy-dom
import { WEB_CONSOLE_CAPABILITIES } from '@shared/app/webConsole';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeWebBridge } from './install';
import { WebConsoleTransport } from './transport';
import { filtersToAccept, pathInFolder } from './uploads';

class Socket {
  static readonly opened: Socket[] = [];
  onmessage?: (event: { data: string }) => void;
  onclose?: () => void;
  constructor(readonly url: string) {
    Socket.opened.push(this);
  }
  say(topic: string, payload?: unknown) {
    this.onmessage!({ data: JSON.stringify({ sequence: 1, topic, payload }) });
  }
}

const answers: Record<string, () => Response> = {};
const requests: [route: string, body: any][] = [];

beforeEach(() => {
  requests.length = 0;
  Socket.opened.length = 0;
  vi.stubGlobal('WebSocket', Socket);
  vi.stubGlobal('fetch', async (route: string, options?: RequestInit) => {
    requests.push([route, options?.body && JSON.parse(String(options.body))]);
    return answers[route]!();
  });
  answers['/api/pair'] = () => Response.json({ success: true });
  answers['/api/capabilities'] = () => Response.json(WEB_CONSOLE_CAPABILITIES);
});
afterEach(() => vi.useRealTimers());

test('a link pairs the page and leaves no trace in its address', async () => {
  location.hash = '#pair=secret';
  expect(await new WebConsoleTransport().initialize()).toEqual(WEB_CONSOLE_CAPABILITIES);
  expect([requests[0], location.hash]).toEqual([['/api/pair', { token: 'secret' }], '']);

  location.hash = '#pair=used';
  answers['/api/pair'] = () => Response.json({}, { status: 401 });
  await expect(new WebConsoleTransport().initialize()).rejects.toThrow('no longer works');
  expect(location.hash).toBe('');
});

test('members ask the program, but for those that concern the browser itself', async () => {
  const transport = new WebConsoleTransport();
  const bridge = makeWebBridge(transport, WEB_CONSOLE_CAPABILITIES);
  answers['/api/rpc'] = () => Response.json({ id: '1', ok: true, result: 'running' });
  expect(await bridge.openclaw.engine.getStatus()).toBe('running');
  expect(requests).toEqual([['/api/rpc', { id: expect.any(String), method: 'openclaw.engine.getStatus', params: [] }]]);
  answers['/api/rpc'] = () =>
    Response.json({ ok: false, error: { code: 'INTERNAL_ERROR', message: 'WEB_A_B:Not here' } }, { status: 500 });
  await expect(bridge.cowork.listSessions({})).rejects.toThrow(/^Not here$/);
  answers['/api/rpc'] = () => Response.json({ error: 'Pairing required' }, { status: 401 });
  await expect(bridge.cowork.listSessions({})).rejects.toThrow('cowork.listSessions');
  answers['/api/rpc'] = () => {
    throw new TypeError('Failed to fetch');
  };
  await expect(bridge.cowork.listSessions({})).rejects.toThrow('The program cannot be reached');

  requests.length = 0;
  expect(bridge.window.minimize()).toBeUndefined();
  expect(await bridge.window.isMaximized()).toBe(false);
  expect(await bridge.shell.openExternal('')).toEqual({ success: false });
  expect([bridge.platform, bridge.arch, bridge.dialog.getPathForFile]).toEqual(['web', 'browser', undefined]);
  expect(requests).toEqual([]);
});

test('events reach all who listen, and after a break they are told to load what they missed', async () => {
  vi.useFakeTimers();
  const transport = new WebConsoleTransport();
  const bridge = makeWebBridge(transport, WEB_CONSOLE_CAPABILITIES);
  const heard: unknown[] = [];
  const off = bridge.cowork.onSessionsChanged(event => heard.push(['first', event]));
  bridge.cowork.onSessionsChanged(event => heard.push(['second', event]));
  for (const name of ['bridge:disconnected', 'bridge:reconnected']) bridge.rawEvents.on(name, () => heard.push(name));
  await transport.initialize();
  const [socket] = Socket.opened;
  expect(socket!.url).toMatch(/^ws:\/\/.*\/api\/events$/);
  socket!.say('web.ready');
  socket!.say('cowork:sessions:changed', 1);
  off();
  socket!.say('cowork:sessions:changed', 2);
  expect(heard.splice(0)).toEqual([
    ['first', 1],
    ['second', 1],
    ['second', 2],
  ]);

  answers['/api/capabilities'] = () => Response.error();
  socket!.onclose!();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([heard, Socket.opened.length]).toEqual([['bridge:disconnected'], 1]);
  answers['/api/capabilities'] = () => Response.json({});
  await vi.advanceTimersByTimeAsync(1_500);
  expect(Socket.opened).toHaveLength(2);
  Socket.opened[1]!.say('web.ready');
  expect(heard).toEqual(['bridge:disconnected', 'bridge:reconnected']);
});

test.each([
  ['project/a.txt', 'a.txt'],
  ['project/src/b.txt', 'src/b.txt'],
  ['', 'name.txt'],
])('%j is packed as %s', (webkitRelativePath, packed) => {
  expect(pathInFolder({ webkitRelativePath, name: packed.split('/').at(-1)! })).toBe(packed);
});

test('only the wanted kinds of files are offered', () => {
  const filters = [
    { name: 'Texts', extensions: ['md', '.txt', ' '] },
    { name: 'All', extensions: [] },
  ];
  expect(filtersToAccept({ filters })).toBe('.md,.txt');
  expect(filtersToAccept()).toBe('');
});
