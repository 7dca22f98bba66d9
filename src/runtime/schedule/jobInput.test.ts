/*
 * Checks how `readStoredJob` treats damaged input: a fault in a dispensable field or a state value
 * costs just that value, while a fault elsewhere costs the whole job.
 */
import { expect, test } from 'vitest';
import { readStoredJob } from './jobInput';

const stored = {
  id: 'tea',
  name: 'Tea',
  enabled: true,
  schedule: { kind: 'every', everyMs: 3_600_000 },
  sessionTarget: 'isolated',
  wakeMode: 'now',
  payload: { kind: 'agentTurn', message: 'Make tea.' },
  state: { lastRunAtMs: 5 },
  createdAtMs: 1,
  updatedAtMs: 2,
};

test('a stored job is read as it was written, without what is wrong but not needed', () => {
  expect(readStoredJob(stored)).toEqual(stored);
  const wrong = { delivery: null, description: 5, sessionTarget: 'here', wakeMode: 'soon' };
  // The target `here` is dropped and the default `isolated` takes its place, which happens to
  // equal the stored value.
  expect(readStoredJob({ ...stored, ...wrong })).toEqual({ ...stored, wakeMode: 'now' });
  expect(readStoredJob({ ...stored, state: { lastRunAtMs: 5, lastError: {}, nextRunAtMs: 1e300 } })).toEqual(stored);
});

test.each([
  null,
  { id: '../tea' },
  { schedule: { kind: 'at', at: 5 } },
  { schedule: { kind: 'at' } },
  { schedule: { kind: 'every', everyMs: 1e300 } },
  { payload: { kind: 'agentTurn', message: 'Make tea.', model: 5 } },
  { agentId: '../../ops' },
  { sessionKey: 'agent:../../ops:main' },
  { createdAtMs: 1e300 },
  { state: 'new' },
])('a job with %j is none', changes => {
  // `null` is passed on as the stored value itself; the other rows replace single fields of a good
  // job.
  expect(readStoredJob(changes && { ...stored, ...changes })).toBeUndefined();
});
