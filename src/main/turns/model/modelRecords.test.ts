/*
 * Tables of cases for reading a model reference out of differently shaped records: a session row,
 * a history and the answer to a patch.
 */
import { expect, test } from 'vitest';
import {
  buildModelRef,
  extractChannelSessionModelStateFromHistory,
  extractChannelSessionModelStateFromRow,
  extractModelOverrideFromPatchResult,
} from './modelRecords';

// A model that already contains a slash keeps its own provider. A blank provider adds nothing, and
// a blank model gives null.
test.each([
  ['a', 'b/c', 'b/c'],
  ['a', ' m ', 'a/m'],
  [' ', 'm', 'm'],
  ['a', '  ', null],
])('provider %j and model %j are %j', (provider, model, reference) => {
  expect(buildModelRef(provider, model)).toBe(reference);
});

// A blank override still counts as explicit and hides `model`, but one that is not a string is
// ignored.
test.each([
  [{ modelOverride: 'm', modelProvider: 'p' }, ['p/m', true]],
  [{ modelOverride: ' ', model: 'x' }, [null, true]],
  [{ modelOverride: 5, model: 'x' }, ['x', false]],
  [{ modelId: 'x', providerId: 'p' }, ['p/x', false]],
  [{}, undefined],
])('a row %j tells %j', (row, told) => {
  const state = extractChannelSessionModelStateFromRow(row);
  expect(state ? [state.modelRef, state.explicitOverride] : undefined).toEqual(told);
});

const snapshot = { type: 'custom', customType: 'model-snapshot', data: { provider: 'p', modelId: 'old' } };
const status = (details: object) => ({ message: { role: 'toolResult', toolName: 'session_status', details } });

// The later entry wins, but a status counts only if it has an override or reports a change.
test.each([
  ['the snapshot behind a status', [status({ modelOverride: 'm' }), snapshot], 'p/old'],
  ['the status behind a snapshot', [snapshot, status({ changedModel: true, model: 'p/new' })], 'p/new'],
  ['the snapshot, when the status changed nothing', [snapshot, status({ model: 'p/new' }), null], 'p/old'],
])('of a history counts %s', (_, history, modelRef) => {
  expect(extractChannelSessionModelStateFromHistory(history)?.modelRef).toBe(modelRef);
});

// A null override means no model, even if `resolved` names one. Without an entry the trimmed wish
// counts, and an undefined wish stays undefined.
test.each([
  [{ entry: { modelOverride: null }, resolved: { model: 'p/x' } }, 'm', null],
  [{ entry: {}, resolved: { model: 'x', modelProvider: 'p' } }, 'm', 'p/x'],
  [{}, ' m ', 'm'],
  [undefined, ' ', null],
  [{}, undefined, undefined],
])('after the answer %j to a patch with %j the model is %j', (answer, wanted, model) => {
  expect(extractModelOverrideFromPatchResult(answer, wanted)).toBe(model);
});
