/*
 * Tests the slices through the real store: actions are dispatched and the resulting state is read
 * back. Each test gets a freshly loaded store, so nothing carries over from the one before. The
 * action creators come from the imports above and the store from a later copy of the modules; they
 * fit together because Redux matches actions by their type string, not by identity.
 */
import type { ScheduledTask, ScheduledTaskRun, TaskState } from '@shared/scheduledTasks/records';
import { beforeEach, expect, test, vi } from 'vitest';
import { asrQuotaSlice } from './asrQuotaSlice';
import { coworkSlice } from './cowork';
import { DEFAULT_IM_CONFIG, getMaxImInstances, imSlice } from './imSlice';
import { modelSlice } from './modelSlice';
import { scheduledTaskSlice } from './scheduledTaskSlice';
import type { store as Store } from './store';

/**
 * Only the type is imported at the top. The value has to come from the dynamic import, or all
 * tests would share one store.
 */
let store: typeof Store;
beforeEach(async () => {
  // Must come before the import, which would otherwise return the cached module with its used
  // store.
  vi.resetModules();
  store = (await import('./store')).store;
});

// Both slices have a `setConfig`. The slice's name is part of the action type, and that keeps them
// apart.
test('actions of the same name reach only their own slice', () => {
  store.dispatch(coworkSlice.actions.setConfig({ workingDirectory: '/code' }));
  expect(store.getState().im.config).toEqual(DEFAULT_IM_CONFIG);
  store.dispatch(
    imSlice.actions.setConfig({ ...DEFAULT_IM_CONFIG, settings: { systemPrompt: 'x', skillsEnabled: false } }),
  );
  expect(store.getState().cowork.config).toEqual({ workingDirectory: '/code' });
});

test('scheduled tasks and their runs', () => {
  const { actions } = scheduledTaskSlice;
  // The casts allow records with just the fields that these reducers read.
  const run = (id: string, taskId = 'a') => ({ id, taskId, status: 'success' }) as ScheduledTaskRun;
  const task = (id: string, taskState: Partial<TaskState>) => ({ id, state: taskState }) as ScheduledTask;
  const state = () => store.getState().scheduledTask;
  store.dispatch(actions.setTasks([task('a', { runningAtMs: 5 }), task('b', {})]));
  store.dispatch(actions.markTaskRunning('a'));
  // The task was already running, so marking it must not overwrite its start time.
  expect(state().tasks[0]?.state.runningAtMs).toBe(5);
  store.dispatch(actions.appendRuns({ taskId: 'a', runs: [run('1')], hasMore: true }));
  // Run 1 comes a second time, as in overlapping pages, and must appear once.
  store.dispatch(actions.appendRuns({ taskId: 'a', runs: [run('1'), run('2')], hasMore: false }));
  // Nothing was loaded for task b, so this also covers the creation of its history.
  store.dispatch(actions.addOrUpdateRun(run('3', 'b')));
  store.dispatch(actions.setAllRuns({ runs: [run('1'), run('3', 'b')], hasMore: false }));
  // With a selected, its removal below also has to clear the selection and lead back to the list.
  store.dispatch(actions.selectTask('a'));
  expect(state().runs.a?.map(({ id }) => id)).toEqual(['1', '2']);
  store.dispatch(actions.removeTask('a'));
  expect(state()).toMatchObject({ viewMode: 'list', selectedTaskId: null, allRuns: [run('3', 'b')] });
  expect(Object.keys(state().runs)).toEqual(['b']);

  store.dispatch(actions.setTaskListError('offline'));
  // The status 'error' alone must not wipe the message; 'loading' further down must.
  store.dispatch(actions.setTaskListStatus('error'));
  expect(state().taskListError).toBe('offline');
  store.dispatch(actions.setTaskListStatus('loading'));
  expect(state().taskListError).toBeNull();
});

test('the instances of an IM platform', () => {
  const { actions } = imSlice;
  const instance = { instanceId: '1', instanceName: 'one', enabled: true, appKey: 'k' };
  store.dispatch(actions.addDingTalkInstance(instance));
  store.dispatch(actions.setDingTalkInstanceConfig({ instanceId: '1', config: { enabled: false } }));
  store.dispatch(actions.setWeixinConfig({ enabled: true }));
  const { config } = store.getState().im;
  // Only `enabled` changed; `appKey` and the name survived the partial update.
  expect(config.dingtalk.instances).toEqual([{ ...instance, enabled: false }]);
  // Another platform's list is untouched, and the overlay kept the policy it was not given.
  expect([config.feishu.instances, config.weixin.dmPolicy]).toEqual([[], 'open']);
  store.dispatch(actions.removeDingTalkInstance('1'));
  expect(store.getState().im.config.dingtalk.instances).toEqual([]);
  expect(['yavi', 'qq', 'email', 'weixin'].map(getMaxImInstances)).toEqual([3, 5, 20, 0]);
});

test('a new day renews the speech quota', () => {
  const { actions } = asrQuotaSlice;
  const state = () => store.getState().asrQuota;
  store.dispatch(actions.markAsrQuotaExhausted({ dayKey: '2027-01-01', errorCode: 41404 }));
  // The same day must leave the quota exhausted; only a different day key renews it.
  store.dispatch(actions.ensureAsrQuotaFreshForDay('2027-01-01'));
  expect(state().status).toBe('exhausted');
  store.dispatch(actions.ensureAsrQuotaFreshForDay('2027-01-02'));
  // `toEqual` ignores properties that are undefined, so it accepts an error code that is either
  // removed or set to undefined.
  expect(state()).toEqual({ dayKey: '2027-01-02', status: 'available' });
});

test('choices of models follow the list', () => {
  const { actions } = modelSlice;
  const state = () => store.getState().model;
  const own = { id: 'm', name: 'Own', providerKey: 'openai' };
  const server = { id: 's', name: 'Server', providerKey: 'crubelai-server', isServerModel: true };
  store.dispatch(actions.setAvailableModels([own]));
  store.dispatch(actions.setServerModels([server]));
  // Server models come first although they were set last.
  expect(state().availableModels.map(({ id }) => id)).toEqual(['s', 'm']);
  store.dispatch(actions.setDefaultSelectedModel(server));
  store.dispatch(actions.setSelectedModel({ agentId: 'a', model: server }));
  // An inaccessible model is refused, so agent b gets no entry.
  store.dispatch(actions.setSelectedModel({ agentId: 'b', model: { ...own, accessible: false } }));
  expect(Object.keys(state().selectedModelByAgent)).toEqual(['a']);

  store.dispatch(actions.setServerModels([{ ...server, accessible: false }]));
  // The server model is still listed but no longer accessible. The default falls back to m, and
  // agent a loses its choice.
  expect([state().defaultSelectedModel.id, state().selectedModelByAgent]).toEqual(['m', {}]);
  store.dispatch(actions.setAvailableModels([{ ...own, accessible: false }]));
  // No accessible model is left, so the default stays on m but takes over its new record.
  expect(state().defaultSelectedModel).toMatchObject({ id: 'm', accessible: false });
  store.dispatch(actions.clearServerModels());
  expect(state().availableModels).toHaveLength(1);
});
