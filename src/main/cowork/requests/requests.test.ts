/*
 * Tests the request handlers and the runtime forwarder together, through a test bridge and a real
 * store on a test database. The router, the engine and the other dependencies are fakes. Before
 * each test everything is built anew around a temporary folder, then the handlers are registered
 * and the forwarder is bound. A test asks over a channel or emits a runtime event, then looks at
 * the answer, the store, the calls of the fakes and what was sent to windows and browsers.
 */
import { EventEmitter } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { RunGateResult } from '@main/accounts/types';
import { setLanguage } from '@main/ground/i18n';
import type { CoworkRuntimeEvents } from '@shared/cowork/records';
import { createTestDatabase } from '@support/database';
import { createTestBridge, type TestBridge } from '@support/mainBridge';
import { noNotifications } from '@support/noNotifications';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { PromptNotStored, TurnFailed } from '../runtime';
import { CoworkStore } from '../store/coworkStore';
import { registerCoworkHandlers } from '.';
import type { CoworkHandlerDeps } from './deps';
import { bindCoworkRuntimeForwarder } from './runtimeForwarder';
import { WaitingPermissions } from './waitingPermissions';

/**
 * Shared by all tests of the file, so its listeners have to be removed before each one. The
 * settings below are not cleared: a test that needs a key to be absent can't rely on that if an
 * earlier test has set it.
 */
const events = new EventEmitter<CoworkRuntimeEvents>();
const settings = new Map<string, unknown>();
let ask: TestBridge['ask'];
let sent: TestBridge['sent'];
let sentToBrowsers: TestBridge['sentToBrowsers'];
let store: CoworkStore;
let folder: string;
/**
 * The fakes read this and the gateway, model and gate below at the time of a call, so a test can
 * change them after the handlers are registered.
 */
let phase: string;
let gateway: ReturnType<CoworkHandlerDeps['getGatewayClient']>;
let model: string;
let gate: RunGateResult;
let router: CoworkHandlerDeps['router'];
let deps: CoworkHandlerDeps;

/**
 * Each call is a list of arguments: session id, prompt, options. So turns()[0]?.[2] is the options
 * of the first turn.
 */
const turns = () => vi.mocked(router.continueSession).mock.calls;

beforeEach(() => {
  // Silences the console, because handlers and forwarder log in the normal course of a request.
  for (const method of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  setLanguage('en');
  // Serves as the store's home directory and as the engine's state directory, so the files that a
  // test writes disappear with it.
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'requests-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true }));
  const { bridge, ...window } = createTestBridge();
  ({ ask, sent, sentToBrowsers } = window);
  phase = 'running';
  gateway = null;
  model = 'p/m';
  gate = { allowed: true };
  store = new CoworkStore(createTestDatabase(), { homeDirectory: folder });
  // Without this, the forwarder of the previous test would still listen and would write to that
  // test's store and bridge.
  events.removeAllListeners();
  router = {
    on: events.on.bind(events),
    startSession: vi.fn(async () => {}),
    continueSession: vi.fn(async () => {}),
    stopSession: vi.fn(sessionId => events.emit('sessionStopped', sessionId)),
    respondToPermission: vi.fn(),
    onSessionDeleted: vi.fn(),
    // The session called 'im' is the only one confirmed by text. Its permission requests must not
    // reach the waiting list.
    isSessionActive: () => false,
    getForkCompactionSummary: async () => null,
    getSessionConfirmationMode: (sessionId: string) => (sessionId === 'im' ? 'text' : undefined),
    patchSession: vi.fn(async () => ({ modelOverride: 'p/settled' })),
  } as unknown as CoworkHandlerDeps['router'];
  // Both ways of asking for the engine's state use this, so setting the phase to 'error' is enough
  // to make a start fail with 'It broke.'
  const status = () => ({ phase, message: 'It broke.' }) as never;
  deps = {
    bridge,
    router,
    permissions: new WaitingPermissions(bridge, noNotifications),
    notifications: noNotifications,
    screenshots: { copyDraft: vi.fn(async () => {}), deleteDraft: vi.fn(async () => {}) },
    getCoworkStore: () => store,
    // Null is enough for the bootstrap requests below, as they concern the main agent, which is
    // never looked up.
    getAgentManager: () => null as never,
    resolveAgentDefaultWorkingDirectory: () => path.join(folder, 'default'),
    engine: {
      ensureOpenClawRunningForCowork: async () => status(),
      syncOpenClawConfig: vi.fn(async () => ({ success: true, changed: true })),
      getOpenClawEngineManager: () => ({ getStatus: status, getStateDir: () => folder }) as never,
    },
    modelRefs: {
      // A recognizable prefix: 'm' becomes 'p/m', which differs from the 'p/settled' that the fake
      // router reports back.
      resolveCoworkRunModelRef: () => model,
      normalizeOpenClawModelRef: reference => `p/${reference}`,
      shouldRefreshServerQuotaForSession: () => false,
    },
    runGate: { ensureServerModelReadyForRun: async () => gate },
    settings: { get: key => settings.get(key) as never, set: (key, value) => void settings.set(key, value) },
    skills: { handleWorkingDirectoryChange: vi.fn() },
    getGatewayClient: () => gateway,
    resolveAskUser: vi.fn(),
    getIMGatewayManager: () => null,
    buildScheduledTaskEnginePrompt: () => '# Reminders',
  };
  registerCoworkHandlers(deps);
  bindCoworkRuntimeForwarder(deps);
});

test('starts a session in the agent’s directory and leaves the first message to the run', async () => {
  // The blank directory counts as none given, so the agent's default is used, and the handler has
  // to create it on disk.
  const answer = await ask('cowork:session:start', { prompt: ' Sort\nthe photos ', cwd: ' ', activeSkillIds: ['a'] });
  expect(answer).toMatchObject({ success: true, session: { title: 'Sort the photos', totalMessages: 0 } });
  expect(fs.existsSync(answer.session.cwd)).toBe(true);
  // The session stores only the reminders. The coding instructions are put before them for the run
  // alone, as the last check shows.
  expect(answer.session.systemPrompt).toBe('# Reminders');
  const [id, prompt, options] = vi.mocked(router.startSession).mock.calls[0]!;
  // The prompt reaches the run untrimmed and with its line break. Only the title is put on one
  // line.
  expect([id, prompt]).toEqual([answer.session.id, ' Sort\nthe photos ']);
  expect(options).toMatchObject({ agentId: 'main', skillIds: ['a'], messageSkillIds: ['a'] });
  expect(options?.systemPrompt).toMatch(/^# Coding Optimization[\s\S]*\n\n# Reminders$/);
});

test('an annotated page says enough, an empty batch does not', async () => {
  const annotation = { comment: 'Larger', anchor: {}, capture: {} };
  // The prompt is empty in both cases, so the annotations alone decide: a batch without any is
  // refused, one with a single comment starts the session.
  const request = (annotations: object[]) => ({ prompt: '', browserAnnotations: [{ id: 'b', annotations }] });
  expect(await ask('cowork:session:start', request([]))).toMatchObject({ success: false });
  expect(await ask('cowork:session:start', request([annotation]))).toMatchObject({ success: true });
  const [, , options] = vi.mocked(router.startSession).mock.calls[0]!;
  expect(options?.browserAnnotations).toMatchObject([{ id: 'b', annotations: [{ comment: 'Larger' }] }]);
});

const image = { name: 'a.png', mimeType: 'image/png', base64Data: 'AAAA' };

// Each row holds a name, the request, a change to the fakes and the expected error. The change
// runs after beforeEach, which would otherwise put the default back.
test.each<[string, object, () => void, string | RegExp]>([
  ['a blank prompt', { prompt: ' ' }, () => {}, 'Write something first.'],
  ['no text', { prompt: 5, imageAttachments: [image] }, () => {}, 'Write something first.'],
  ['an empty image', { prompt: 'a', imageAttachments: [{ ...image, base64Data: '' }] }, () => {}, /a\.png exceeds/],
  ['a broken excerpt', { prompt: 'a', selectedTextSnippets: [{}] }, () => {}, /not valid/],
  ['an unknown agent', { prompt: 'a', agentId: 'x' }, () => {}, 'Agent x not found'],
  ['an agent that is a path', { prompt: 'a', agentId: '../x' }, () => {}, 'Agent ../x not found'],
  ['no model', { prompt: 'a' }, () => (model = ''), /no model/],
  ['a model that cannot run', { prompt: 'a' }, () => (gate = { allowed: false, error: 'Not now.' }), 'Not now.'],
  ['no engine', { prompt: 'a' }, () => (phase = 'error'), 'It broke.'],
])('a start with %s leaves no session', async (_, request, given, error) => {
  given();
  const answer = await ask('cowork:session:start', request);
  // A string is taken as a pattern too, so it may match just a part of the error.
  expect(answer).toMatchObject({ success: false, error: expect.stringMatching(error) });
  expect(store.countSessions()).toBe(0);
  expect(router.startSession).not.toHaveBeenCalled();
});

test('frees a session from a plan mode that it kept, even when an image is refused', async () => {
  // The stored prompt contains a plan mode section, which a later turn without plan mode must not
  // inherit.
  const { id } = store.createSession('Plan', folder, 'x\n# Plan Mode\ny');
  const refused = {
    sessionId: id,
    prompt: 'a',
    codingOptimized: false,
    imageAttachments: [{ ...image, sizeBytes: 3e7 + 1 }],
  };
  expect(await ask('cowork:session:continue', refused)).toMatchObject({ success: false });
  // The request failed over the image, whose stated size is 30,000,001 bytes, yet the prompt and
  // the coding choice are already stored.
  expect(store.getSession(id)).toMatchObject({ systemPrompt: '# Reminders', codingOptimized: false });
  await ask('cowork:session:continue', { sessionId: id, prompt: 'a', systemPrompt: '' });
  expect(turns()[0]?.[2]).toMatchObject({ systemPrompt: '# Reminders' });
});

test('tells of a failed turn once', async () => {
  const { id } = store.createSession('Talk', folder);
  // A runtime that has already reported the failure: it emits the event, then rejects with
  // TurnFailed. The handler must not send a second message for it.
  vi.mocked(router.continueSession).mockImplementationOnce(async () => {
    events.emit('error', id, 'lost');
    throw new TurnFailed('lost');
  });
  // Here no event comes first, so the handler itself has to tell the windows.
  vi.mocked(router.continueSession).mockRejectedValueOnce(new Error('Session gone not found'));
  await ask('cowork:session:continue', { sessionId: id, prompt: 'a' });
  // The request succeeds although the turn fails, because the failure is told over the stream. The
  // session is null since no such id is stored.
  expect(await ask('cowork:session:continue', { sessionId: 'gone', prompt: 'a' })).toEqual({
    success: true,
    session: null,
  });
  // Lets the rejected turns be dealt with, which may happen after the answers have arrived.
  await new Promise(setImmediate);
  expect(store.getSession(id)?.status).toBe('error');
  expect(sent).toEqual([
    ['cowork:stream:error', { sessionId: id, error: 'lost' }],
    ['cowork:stream:error', { sessionId: 'gone', error: 'Session gone not found' }],
  ]);
  expect(sentToBrowsers).toEqual(sent);
});

test('leaves a session alone whose next prompt is at work when the failure of the last one arrives', async () => {
  const { id } = store.createSession('Talk', folder);
  router.isSessionActive = () => true;
  // The event marks the session as failed, then the update stands for the next prompt that is
  // already running when the rejection comes. Just the one error message may go out.
  vi.mocked(router.continueSession).mockImplementationOnce(async () => {
    events.emit('error', id, 'lost');
    store.updateSession(id, { status: 'running' });
    throw new TurnFailed('lost');
  });
  await ask('cowork:session:continue', { sessionId: id, prompt: 'a' });
  await new Promise(setImmediate);
  expect(sent).toEqual([['cowork:stream:error', { sessionId: id, error: 'lost' }]]);
});

test('fails a request whose prompt could not be stored', async () => {
  const { id } = store.createSession('Talk', folder);
  // Unlike a failed turn, this must fail the request itself, since the user's text would otherwise
  // be lost without a word.
  const full = new PromptNotStored('database or disk is full');
  vi.mocked(router.continueSession).mockRejectedValueOnce(full);
  vi.mocked(router.startSession).mockRejectedValueOnce(full);
  const failure = { success: false, error: full.message };
  expect(await ask('cowork:session:continue', { sessionId: id, prompt: 'a' })).toMatchObject(failure);
  expect(await ask('cowork:session:start', { prompt: 'a' })).toMatchObject(failure);
  // The one session left is 'Talk': the failed start leaves none behind. Nothing goes over the
  // stream either.
  expect([store.countSessions(), sent]).toEqual([1, []]);
});

test('keeps what waits for the user until it is answered, settled or taken back', async () => {
  const request = (requestId: string) => ({ requestId, toolName: 'exec', toolInput: { command: 'rm x' } });
  // Requests 1 and 2 belong to session 't', 3 to 's'. Number 4 comes from the session confirmed by
  // text and never shows up in the list.
  for (const requestId of ['1', '2', '3'])
    events.emit('permissionRequest', requestId === '3' ? 's' : 't', request(requestId));
  events.emit('permissionRequest', 'im', request('4'));
  deps.permissions.ask('s', request('question'));
  const waiting = async () =>
    (await ask('cowork:permission:list')).requests.map((asked: any) => asked.request.requestId);
  expect(await waiting()).toEqual(['1', '2', '3', 'question']);

  const result = { behavior: 'allow', updatedInput: { answers: { Why: 'So' } } };
  await ask('cowork:permission:respond', { requestId: '1', result });
  // The question gets only the behavior and the answers taken out of updatedInput, while the
  // router gets the result unchanged.
  expect(deps.resolveAskUser).toHaveBeenCalledWith('1', { behavior: 'allow', answers: { Why: 'So' } });
  expect(router.respondToPermission).toHaveBeenCalledWith('1', result);
  events.emit('permissionResolved', 't', '2');
  expect(await waiting()).toEqual(['3', 'question']);
  // Emptied in place, because the bridge goes on adding to this same array.
  sent.length = 0;
  // The fake router emits sessionStopped, and through the forwarder this dismisses both requests
  // of 's', in the order in which they were asked.
  await ask('cowork:session:stop', 's');
  expect(await waiting()).toEqual([]);
  expect(sent).toEqual(['3', 'question'].map(requestId => ['cowork:stream:permissionDismiss', { requestId }]));
});

test('stops a session before it deletes it, and tells the runtime and other windows last', async () => {
  const ids = ['a', 'b'].map(title => store.createSession(title, folder).id);
  const steps: string[] = [];
  // Each step is noted with the number of sessions still stored. 'stop 2' then 'forget 1' thus
  // proves that the deletion happens between the two.
  const left = () => store.countSessions();
  vi.mocked(router.stopSession).mockImplementation(() => void steps.push(`stop ${left()}`));
  vi.mocked(router.onSessionDeleted).mockImplementation(() => void steps.push(`forget ${left()}`));
  expect(await ask('cowork:session:delete', ids[0])).toEqual({ success: true });
  // The id is given twice but is stopped, deleted and announced once.
  expect(await ask('cowork:session:deleteBatch', [ids[1], ids[1]])).toEqual({ success: true });
  expect(steps).toEqual(['stop 2', 'forget 1', 'stop 1', 'forget 0']);
  expect(vi.mocked(deps.screenshots.deleteDraft).mock.calls).toEqual([[ids[0]], [ids[1]]]);
  expect(sentToBrowsers).toEqual(ids.map(id => ['cowork:sessions:changed', { sessionIds: [id] }]));
});

test('lists, renames, pins and forks', async () => {
  const ids = ['a', 'b', 'c'].map(title => store.createSession(title, folder).id);
  // The blank query filters nothing: two of three sessions leave more to load, and an offset of 2
  // reaches the last one.
  expect(await ask('cowork:session:list', { limit: 2, searchQuery: ' ' })).toMatchObject({ hasMore: true });
  expect(await ask('cowork:session:list', { limit: 2, offset: 2 })).toMatchObject({ hasMore: false });
  const before = store.getSession(ids[0]!)?.updatedAt;
  expect(await ask('cowork:session:rename', { sessionId: ids[0], title: ' ' })).toMatchObject({
    error: 'Title is required',
  });
  await ask('cowork:session:rename', { sessionId: ids[0], title: ' A ' });
  // Renaming trims the title and leaves the time of the last update as it was.
  expect(store.getSession(ids[0]!)).toMatchObject({ title: 'A', updatedAt: before });
  expect(await ask('cowork:session:pin', { sessionId: 'x', pinned: true })).toEqual({ success: true, pinOrder: null });
  expect(await ask('cowork:session:fork', { sessionId: ids[0] })).toMatchObject({ session: { title: 'A (fork)' } });
  expect(deps.screenshots.copyDraft).toHaveBeenCalledWith(ids[0], expect.any(String));
  store.updateSession(ids[0]!, { status: 'running' });
  expect(await ask('cowork:session:fork', { sessionId: ids[0] })).toMatchObject({
    error: 'Please stop the current task before forking it.',
  });
});

// The second value is the restart option passed to the configuration sync. Undefined means that no
// sync takes place at all, while false means a sync without a restart.
test.each([
  [{ memoryEnabled: false }, undefined],
  [{ embeddingModel: ' x ' }, false],
  [{ dreamingFrequency: '0 4 * * *' }, true],
])('a change of %j restarts the gateway: %s', async (change, restartGatewayIfRunning) => {
  expect(await ask('cowork:config:set', change)).toEqual({ success: true });
  const calls = vi.mocked(deps.engine.syncOpenClawConfig).mock.calls;
  expect(calls.map(([options]) => options?.restartGatewayIfRunning)).toEqual(
    restartGatewayIfRunning === undefined ? [] : [restartGatewayIfRunning],
  );
});

test('tells the skills only of another working directory', async () => {
  const { workingDirectory } = store.getConfig();
  await ask('cowork:config:set', { workingDirectory });
  expect(deps.skills.handleWorkingDirectoryChange).not.toHaveBeenCalled();
  await ask('cowork:config:set', { workingDirectory: folder });
  expect(deps.skills.handleWorkingDirectoryChange).toHaveBeenCalledOnce();
});

test('takes only settings that are as they should be', async () => {
  await ask('cowork:config:set', { memoryUserMemoriesMaxItems: 75.9, memoryGuardLevel: 'x', embeddingVectorWeight: 7 });
  await ask('cowork:config:set', { memoryUserMemoriesMaxItems: '12', executionMode: 'container' });
  // The numbers 75.9 and 7 end as 60 and 1. The string '12' in the second request is ignored, so
  // the 60 stays.
  expect(store.getConfig()).toMatchObject({
    memoryUserMemoriesMaxItems: 60,
    memoryGuardLevel: 'strict',
    embeddingVectorWeight: 1,
    executionMode: 'local',
  });
});

// The model that the router settles on is stored, not the one asked for. The fake reports it for
// any patch, yet a change of thinking level keeps 'old'. An unknown field is dropped, which leaves
// the patch empty.
test.each([
  [{ model: ' m ' }, 'p/settled'],
  [{ thinkingLevel: 'high' }, 'old'],
  [{ model: 5 }, 'Session patch value must be a string or null.'],
  [{ color: 'red' }, 'Session patch is empty.'],
])('the patch %j gives %j', async (patch, expected) => {
  const { id } = store.createSession('Talk', folder, '', 'local', [], 'main', 'old');
  const answer = await ask('openclaw:session:patch', { sessionId: id, patch });
  expect(answer.session?.modelOverride ?? answer.error).toBe(expected);
});

test('moves stored memories into the file once, and edits it', async () => {
  store.createOrReviveUserMemory({ text: 'Drinks tea', isExplicit: true });
  const texts = async (query?: string) =>
    (await ask('cowork:memory:listEntries', { query })).entries.map((entry: any) => entry.text);
  // The first listing brings the stored memory into the file. Later listings must not add it
  // again.
  expect(await texts()).toEqual(['Drinks tea']);
  const { entry } = await ask('cowork:memory:createEntry', { text: 'Has a cat' });
  expect(await texts('CAT')).toEqual(['Has a cat']);
  expect(await ask('cowork:memory:updateEntry', { id: entry.id, text: ' ' })).toMatchObject({
    error: 'Memory text is required',
  });
  expect(await ask('cowork:memory:deleteEntry', { id: 'x' })).toMatchObject({ error: 'Memory entry not found' });
  // One entry was moved and one created. The refused update and the failed deletion changed
  // nothing.
  expect(await ask('cowork:memory:getStats')).toMatchObject({ stats: { total: 2, explicit: 2 } });
});

test('reads and writes the first files of an agent that exists', async () => {
  expect(await ask('cowork:bootstrap:write', 'SOUL.md', 'Be kind.')).toEqual({ success: true });
  expect(await ask('cowork:bootstrap:read', 'SOUL.md', { agentId: 'main' })).toMatchObject({ content: 'Be kind.' });
  // This name points outside the agent's workspace and has to be refused.
  expect(await ask('cowork:bootstrap:read', '../openclaw.json')).toMatchObject({ success: false });
});

test('asks the running gateway for its dreams, and starts none for that', async () => {
  expect(await ask('cowork:dreaming:status')).toEqual({ success: false, error: 'Gateway client not available' });
  // Returns the method's name as the dreams, so the answer shows which method the handler called.
  gateway = { request: async method => ({ dreaming: method }) as never };
  expect(await ask('cowork:dreaming:status')).toEqual({ success: true, data: 'doctor.memory.status' });
});
