// @vitest-environment happy-dom
import type { CoworkSession } from '@shared/cowork/records';
import type { OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config';
import { notifyOpenClawStatus } from '@window/services/cowork/engine';
import { type AgentSummary, agentSlice } from '@window/state/agentSlice';
import { coworkSlice } from '@window/state/cowork';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { expect, onTestFinished, test } from 'vitest';
import { continueTask, startTask } from './sendTurn';

// The three calls begin together, so the second one for a finds its key still in the sending set
// and resolves to false, while b has a key of its own. The later message to a goes through because
// the key was released when the first send ended.
test('a message goes once, and to the task in which it was written', async () => {
  const bridge = installTestBridge({ 'cowork:session:continue': () => ({ success: true }) });
  // Only b is open, so its codingOptimized value of false is used for its own turn. The turn for a
  // cannot read its session and falls back to true.
  const open = { id: 'b', status: 'idle', messages: [], codingOptimized: false } as unknown as CoworkSession;
  store.dispatch(coworkSlice.actions.setCurrentSession(open));
  const sent = [continueTask('a')('one'), continueTask('a')('one'), continueTask('b')('two')];
  expect(await Promise.all(sent)).toEqual([true, false, true]);
  expect(await continueTask('a')('three')).toBe(true);
  const requests = bridge.calls.filter(({ channel }) => channel === 'cowork:session:continue');
  expect(requests.map(({ args }) => args[0])).toMatchObject([
    { sessionId: 'a', prompt: 'one', codingOptimized: true },
    { sessionId: 'b', prompt: 'two', codingOptimized: false },
    { sessionId: 'a', prompt: 'three' },
  ]);
});

test('a message waits until the engine has started again', async () => {
  const bridge = installTestBridge({ 'cowork:session:continue': () => ({ success: true }) });
  const tell = (phase: string) => notifyOpenClawStatus({ phase } as OpenClawEngineStatus);
  // Runs even if an assertion fails, so the tests after this one do not find an engine that is
  // still starting and wait for it.
  onTestFinished(() => tell('running'));
  const isSent = () => bridge.calls.some(({ channel }) => channel === 'cowork:session:continue');
  tell('starting');
  const sent = continueTask('a')('one');
  // A repeated starting status must not release the waiting message; only a change to another
  // phase may.
  tell('starting');
  await Promise.resolve();
  expect(isSent()).toBe(false);
  tell('running');
  expect([await sent, isSent()]).toEqual([true, true]);
});

// In the first row the hosted model is listed but not accessible, so the own model stands in. In
// the second the agent's model is usable and no override is sent. In the third the agent names no
// model, and because the own model differs from the configured default it has to be named.
test.each([
  ['crubelai-server/hosted', 'custom_0/own'],
  ['custom_0/own', undefined],
  ['', 'custom_0/own'],
])('a new task of an agent with the model %j runs on %j while the user is signed out', async (model, modelOverride) => {
  // The refusal ends the start early; the test looks only at the request that was made.
  const bridge = installTestBridge({ 'cowork:session:start': () => ({ success: false, error: 'Enough.' }) });
  const own = { id: 'own', name: 'Own', providerKey: 'custom_0', openClawProviderId: 'custom_0' };
  const hosted = { id: 'hosted', name: 'Hosted', isServerModel: true, accessible: false };
  store.dispatch(modelSlice.actions.setAvailableModels([own]));
  store.dispatch(modelSlice.actions.setServerModels([hosted]));
  store.dispatch(agentSlice.actions.setAgents([{ id: 'main', model } as AgentSummary]));
  await configService.updateConfig({
    model: { defaultModel: 'hosted', defaultModelProvider: 'crubelai-server', availableModels: [] },
  });
  await startTask('Hi');
  expect(bridge.calls.find(({ channel }) => channel === 'cowork:session:start')?.args[0]).toMatchObject({
    prompt: 'Hi',
    modelOverride,
  });
});

// The model away is in neither list, so the own model replaces it. The model locked is listed but
// not accessible, which is enough for an open task to keep it.
test.each([
  ['crubelai-server/away', 'custom_0/own'],
  ['crubelai-server/locked', undefined],
  ['custom_0/own', undefined],
])('an open task with the model %j goes on with %j while the account is away', async (modelOverride, model) => {
  const session = { id: 'a', status: 'idle', messages: [], modelOverride } as unknown as CoworkSession;
  const bridge = installTestBridge({
    'cowork:session:continue': () => ({ success: true }),
    'openclaw:session:patch': ({ patch }) => ({ success: true, session: { ...session, modelOverride: patch.model } }),
  });
  const own = { id: 'own', name: 'Own', providerKey: 'custom_0', openClawProviderId: 'custom_0' };
  store.dispatch(modelSlice.actions.setAvailableModels([own]));
  store.dispatch(
    modelSlice.actions.setServerModels([{ id: 'locked', name: 'Locked', isServerModel: true, accessible: false }]),
  );
  store.dispatch(coworkSlice.actions.setCurrentSession(session));
  await continueTask('a')('Go on');
  const sent = bridge.calls.filter(({ channel }) => /session:(patch|continue)$/.test(channel));
  expect(sent.map(({ args }) => args[0])).toMatchObject([
    ...(model ? [{ sessionId: 'a', patch: { model } }] : []),
    { sessionId: 'a', prompt: 'Go on' },
  ]);
});
