/*
 * Sends requests through a test bridge to the agent handlers, with the actual store and manager
 * and with small substitutes for the runtime, IM and the workspaces. Many of the substitutes write
 * what they are called with into `events`, so a test can compare the calls and their order with
 * one list of texts. The handlers look up their dependencies when a request comes in, which lets a
 * test exchange one in `deps` after registration.
 */
import { AgentIpcChannel } from '@shared/cowork/channels';
import { createTestDatabase } from '@support/database';
import { createTestBridge, type TestBridge } from '@support/mainBridge';
import { noNotifications } from '@support/noNotifications';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { CoworkStore } from '../store/coworkStore';
import { AgentManager } from './agentManager';
import { type AgentHandlerDeps, registerAgentHandlers } from './agentRequests';

let store: CoworkStore;
let events: string[];
let deps: AgentHandlerDeps;
let call: TestBridge['ask'];

beforeEach(() => {
  store = new CoworkStore(createTestDatabase());
  events = [];
  // Makes a function that records its name and its arguments as one text:
  // `note('apply')('agent-created')` adds `apply agent-created`.
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void events.push([name, ...args].join(' '));
  const manager = new AgentManager(store);
  // One binding belongs to Scout and one to the main agent, so that a deletion shows which is
  // removed and which stays.
  const bindings = { telegram: 'scout', qq: 'main' };
  deps = {
    getAgentManager: () => manager,
    getCoworkStore: () => store,
    getCoworkEngineRouter: () => ({ stopSession: note('stop'), onSessionDeleted: note('forget') }),
    notifications: noNotifications,
    screenshots: { deleteDraft: async () => {} },
    getIMGatewayManager: () => ({
      getIMStore: () => ({
        getIMSettings: () => ({ platformAgentBindings: bindings }),
        // Records the platforms that are still bound, which is `bindings qq` once Scout is gone.
        setIMSettings: settings => note('bindings')(Object.keys(settings.platformAgentBindings)),
        deleteSessionMappingByCoworkSessionId: note('unmap'),
        getSessionMappingByCoworkSessionId: () => undefined,
        listSessionMappings: () => [],
        getSessionMapping: () => null,
      }),
      getConfig: () => null,
      async primeConversationReplyRoute() {},
    }),
    refreshImSessionWorkingDirectoriesForAgent: note('refresh'),
    resolveDefaultAgentModelRef: () => 'p/default',
    syncOpenClawConfig: async ({ reason, restartGatewayIfRunning }) => {
      // The restart is noted only when it is asked for, so a plain `apply agent-updated` also
      // proves that none was requested.
      note('apply')(reason, ...(restartGatewayIfRunning ? ['restart'] : []));
      return { success: true };
    },
    resolveAgentWorkspacePath: id => `/state/workspace-${id}`,
    retireAgentWorkspace: note('retire'),
    emptyDeletedTexts: () => {},
    cleanupLegacyAgentsMdIdentityBlockInWorkspace: workspace => {
      note('clean')(workspace);
      return { status: 'skipped', reason: 'no-legacy-block' };
    },
  };
  const { bridge, ask } = createTestBridge();
  call = ask;
  registerAgentHandlers(bridge, deps);
  // Created in the store and not by a request, so `events` is still empty when a test begins.
  store.createAgent({ name: 'Scout', workingDirectory: '/a' });
});

test('creates agents and says why it cannot', async () => {
  expect(await call(AgentIpcChannel.Create, { name: 'Code Helper' })).toMatchObject({
    success: true,
    agent: { id: 'code-helper', model: 'p/default' },
  });
  expect(events).toEqual(['apply agent-created']);
  expect(await call(AgentIpcChannel.Create, { name: 'x', id: '../x' })).toEqual({
    success: false,
    error: 'Invalid agent id "../x": use letters, digits, ".", "_" and "-".',
  });
  expect(await call(AgentIpcChannel.Create, { name: 7 })).toMatchObject({ success: false, error: /name/ });
  // These are the main agent, Scout and Code Helper: the two refused requests have left nothing
  // behind.
  expect(store.listAgents()).toHaveLength(3);
});

describe('an update', () => {
  // A new place in the list is told to nobody. `' /a '` equals the stored `/a` once trimmed and is
  // no move, while `/A` differs in case and is one, so it also refreshes the IM sessions and asks
  // for a restart.
  test.each([
    ['of its place in the list', { pinned: true, sortOrder: 3 }, []],
    ['of its name', { name: 'S' }, ['apply agent-updated']],
    ['with the same directory', { workingDirectory: ' /a ' }, ['apply agent-updated']],
    [
      'of its directory',
      { workingDirectory: '/A' },
      ['refresh scout', 'apply agent-working-directory-updated restart'],
    ],
  ])('%s tells the others what they must know', async (_, updates, told) => {
    expect(await call(AgentIpcChannel.Update, 'scout', updates)).toMatchObject({
      success: true,
      agent: { id: 'scout' },
    });
    expect(events).toEqual(told);
  });

  test('of an unknown agent answers with none', async () => {
    expect(await call(AgentIpcChannel.Update, 'nobody', { name: 'x' })).toEqual({ success: true, agent: null });
  });
});

describe('deleting', () => {
  test('ends the sessions of the agent before they go', async () => {
    // The last argument ties the session to Scout; without it, the deletion would find nothing to
    // stop.
    const { id } = store.createSession('Talk', '/', '', 'local', [], 'scout');
    expect(await call(AgentIpcChannel.Delete, 'scout')).toEqual({
      success: true,
      deleted: true,
      deletedSessionIds: [id],
    });
    // The session is stopped before anything is removed, and the configuration is applied last,
    // when the agent has been retired.
    expect(events).toEqual([
      `stop ${id}`,
      'bindings qq',
      `unmap ${id}`,
      `forget ${id}`,
      'retire scout',
      'apply agent-deleted',
    ]);
    expect(store.countSessions()).toBe(0);
  });

  test('does not happen to the main agent, and needs no IM', async () => {
    store.createSession('Talk', '/');
    // Replaced after registration. The error is swallowed where the bindings are removed, so the
    // answer stays a success.
    deps.getIMGatewayManager = () => {
      throw new Error('no IM');
    };
    expect(await call(AgentIpcChannel.Delete, 'main')).toEqual({
      success: true,
      deleted: false,
      deletedSessionIds: [],
    });
    expect(events).toEqual(['apply agent-deleted']);
    expect(store.countSessions()).toBe(1);
  });

  test('does not begin when a session cannot be stopped', async () => {
    store.createSession('Talk', '/', '', 'local', [], 'scout');
    // A rejected stop leaves the handler before the agent is deleted, and its text becomes the
    // error of the answer.
    deps.getCoworkEngineRouter = () => ({
      stopSession: () => Promise.reject(new Error('busy')),
      onSessionDeleted() {},
    });
    expect(await call(AgentIpcChannel.Delete, 'scout')).toEqual({ success: false, error: 'busy' });
    expect(store.getAgent('scout')).not.toBeNull();
  });
});

describe('cleaning up an old identity', () => {
  test('brings the files of the runtime up to date first', async () => {
    expect(await call(AgentIpcChannel.CleanupLegacyIdentityBlock, 'scout')).toEqual({
      success: true,
      result: { status: 'skipped', reason: 'no-legacy-block' },
    });
    // The order is the point: the handler waits for the configuration before it touches the
    // workspace.
    expect(events).toEqual(['apply agent-identity-cleanup-prereq', 'clean /state/workspace-scout']);
  });

  // The last column is the outer `success`. A missing agent and an unsuccessful sync are ordinary
  // results with the status `failed`, while an exception makes the answer itself unsuccessful too.
  test.each([
    ['nobody', 'Agent nobody not found', true],
    ['scout', 'OpenClaw config sync failed before cleanup.', true],
    ['main', 'broken', false],
  ])('of %s fails with %j', async (id, error, success) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    // The main agent is accepted without a lookup, so it gets as far as the exception. For Scout
    // the reply carries no `error`, which brings out the fallback message.
    deps.syncOpenClawConfig = async () => {
      if (id === 'main') throw new Error('broken');
      return { success: false };
    };
    expect(await call(AgentIpcChannel.CleanupLegacyIdentityBlock, id)).toMatchObject({
      success,
      result: { status: 'failed', error },
    });
  });
});
