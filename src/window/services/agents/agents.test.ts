// @vitest-environment happy-dom
import type { CoworkAgent, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { beforeEach, expect, test } from 'vitest';
import { agentService } from '.';

/**
 * Without `skillIds` the field is undefined, and the model, directory and pin are missing as well.
 * The first test relies on these gaps being filled.
 */
const agent = (id: string, skillIds?: string[]) => ({ id, name: id, skillIds }) as CoworkAgent;
const state = () => store.getState();

/**
 * Installs a new bridge and loads the agents through it. The given handlers are spread last, so
 * they replace the defaults of the same channel.
 */
async function load(handlers = {}) {
  const bridge = installTestBridge({
    'agents:list': () => ({ success: true, agents: [agent('main'), agent('writer', ['docx'])] }),
    'agents:delete': (id: string) => ({ success: true, deleted: id !== 'main' }),
    'agents:update': (id: string, updates: Partial<CoworkAgent>) => ({
      success: true,
      agent: { ...agent(id, ['docx']), ...updates },
    }),
    'cowork:session:list': ({ agentId }: { agentId: string }) => ({
      success: true,
      sessions: [{ id: `of ${agentId}` }],
      hasMore: false,
    }),
    ...handlers,
  });
  await agentService.loadAgents();
  return bridge;
}

beforeEach(() => load());

test('missing fields are filled, and a failure keeps the list', async () => {
  expect(state().agent.agents[0]).toMatchObject({ model: '', workingDirectory: '', pinned: false, skillIds: [] });
  // The first answer rejects, the second claims success but brings a string in place of a list.
  // Both must leave the two agents that `beforeEach` has loaded.
  for (const list of [() => Promise.reject(new Error('busy')), () => ({ success: true, agents: 'none' })]) {
    await load({ 'agents:list': list });
    expect(state().agent).toMatchObject({ agents: { length: 2 }, isLoading: false });
  }
});

test('a new task begins with the skills of the current agent', async () => {
  // A function, so that each check reads the draft as it is then.
  const active = () => state().cowork.draftSkillIds[HOME_DRAFT_KEY];
  agentService.switchAgent('writer', { targetSessionId: 's' });
  expect(state().cowork.sessionNavigationTargetId).toBe('s');
  expect(active()).toEqual(['docx']);
  // 'writer' is the current agent, so new skills for 'main' must not touch the draft.
  await agentService.updateAgent('main', { skillIds: ['pdf'] });
  expect(active()).toEqual(['docx']);
  // For the current agent the draft follows at once, and an empty list replaces the old skills
  // too.
  await agentService.updateAgent('writer', { skillIds: [] });
  expect(active()).toEqual([]);
});

test('the default agent takes the place of a deleted one that was on screen', async () => {
  const open = { id: 's', status: 'idle', messages: [] } as unknown as CoworkSession;
  agentService.switchAgent('writer');
  store.dispatch(coworkSlice.actions.setCurrentSession(open));
  // The bridge answers with success but `deleted: false` for 'main'. That has to count as not
  // deleted, and the open session must stay.
  expect(await agentService.deleteAgent('main')).toBe(false);
  expect(state().cowork.currentSession?.id).toBe('s');
  expect(await agentService.deleteAgent('writer')).toBe(true);
  expect(state().agent).toMatchObject({ currentAgentId: 'main', agents: [{ id: 'main' }] });
  // The handler builds the session id from the agent it is asked about, so 'of main' proves that
  // the sessions were listed for the default agent.
  expect(state().cowork).toMatchObject({ currentSession: null, sessions: [{ id: 'of main' }] });
});

test('an agent is deleted even if the sessions of the default one cannot be listed', async () => {
  // Listing fails from here on. The deletion must still report true and switch to 'main', since
  // the agent itself is gone.
  await load({ 'cowork:session:list': () => Promise.reject(new Error('busy')) });
  agentService.switchAgent('writer');
  expect(await agentService.deleteAgent('writer')).toBe(true);
  expect(state().agent).toMatchObject({ currentAgentId: 'main', agents: [{ id: 'main' }] });
});
