/*
 * Checks how stored references find their model, when two models count as the same, and which
 * model is chosen for an agent. The models are small literals from one helper, and tests compare
 * by object identity where it matters whether the listed object or an older copy comes back. Only
 * console.log is replaced, so the provider registry behind the references is the real one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { isSameModelIdentity, type Model, toOpenClawModelRef } from './model';
import { resolveOpenClawModelRef } from './modelRef';
import {
  buildInitialModelSelection,
  selectAgentSelectedModel,
  selectPreferredAccessibleModel,
  syncSelectedModelByAgent,
} from './selection';

// References without an exact match are logged, which would clutter the test output.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => void vi.restoreAllMocks());

const model = (providerKey: string | undefined, id: string, more: Partial<Model> = {}): Model => ({
  id,
  name: id,
  providerKey,
  ...more,
});
/**
 * Two models have the id shared, so that id alone is ambiguous, while gpt and hosted are unique.
 * One id contains a slash itself.
 */
const models = [
  model('openai', 'gpt'),
  model('openrouter', 'anthropic/claude'),
  model('gemini', 'shared'),
  model('custom_0', 'shared'),
  model('crubelai-server', 'hosted', { isServerModel: true }),
];

// anthropic/claude finds nothing although a model has exactly that id: the part before the slash
// is taken as a provider, and no model is called just claude.
test.each([
  ['google/shared', 'google/shared'],
  ['openrouter/anthropic/claude', 'openrouter/anthropic/claude'],
  ['openai-codex/gpt', 'openai/gpt'],
  ['elsewhere/hosted', 'crubelai-server/hosted'],
  ['elsewhere/shared', undefined],
  ['anthropic/claude', undefined],
  ['gpt', 'openai/gpt'],
  ['shared', undefined],
  [' ', undefined],
])('%j means %s', (reference, expected) => {
  const found = resolveOpenClawModelRef(reference, models);
  expect(found ? toOpenClawModelRef(found) : undefined).toBe(expected);
});

// A missing provider key matches any provider, but a server model never equals one that is not.
test.each([
  [model('a', 'm'), model('b', 'm'), false],
  [model('a', 'm'), model(undefined, 'm'), true],
  [model('a', 'm'), model(undefined, 'm', { isServerModel: true }), false],
  [model('a', 'm'), model('a', 'n'), false],
])('%j and %j are the same: %s', (a, b, same) => {
  expect(isSameModelIdentity(a, b)).toBe(same);
});

describe('choosing a model', () => {
  const closed = model('a', 'closed', { accessible: false });
  const open = model('a', 'open');
  const other = model('b', 'other');

  test('leaves a model that may no longer be used for the first that may', () => {
    expect(selectPreferredAccessibleModel([closed, open], closed)).toBe(open);
    // The current model is not in the list at all, so the first accessible one replaces it.
    expect(selectPreferredAccessibleModel([other, closed], model('a', 'open'))).toBe(other);
    // When nothing is accessible, the listed copy is still preferred to the older object; the
    // changed name makes the two distinguishable.
    const listed = { ...closed, name: 'listed' };
    expect(selectPreferredAccessibleModel([listed], closed)).toBe(listed);
    expect(selectPreferredAccessibleModel([], closed)).toBe(closed);
  });

  test("follows the agent's reference, then the choice in the window, then the default", () => {
    const selection = {
      availableModels: [closed, open, other],
      defaultSelectedModel: closed,
      selectedModelByAgent: {},
    };
    const chosen = { ...selection, selectedModelByAgent: { ops: other } };
    expect(selectAgentSelectedModel(chosen, 'ops', 'a/open')).toBe(open);
    // The reference does find a model, but an inaccessible one, so the choice in the window takes
    // over.
    expect(selectAgentSelectedModel(chosen, 'ops', 'a/closed')).toBe(other);
    // With no reference, no choice and a closed default, the first accessible model in the list is
    // left.
    expect(selectAgentSelectedModel(selection, 'ops', '')).toBe(open);
    expect(selectAgentSelectedModel({ ...selection, defaultSelectedModel: other }, 'ops', '')).toBe(other);
  });

  test('renews the choices of agents and drops those that are gone', () => {
    // The three cases are an outdated copy to renew, a model that is listed but closed, and one
    // that is not listed.
    const byAgent = { a: { ...open, name: 'old' }, b: closed, c: model('c', 'gone') };
    syncSelectedModelByAgent(byAgent, [closed, open]);
    expect(byAgent).toEqual({ a: open });
  });

  test('starts with the one default entry', () => {
    const { availableModels, defaultSelectedModel } = buildInitialModelSelection();
    expect(availableModels.map(({ id }) => id)).toEqual(['deepseek-reasoner']);
    // The default must be the very object in the list, not an equal copy.
    expect(defaultSelectedModel).toBe(availableModels[0]);
  });
});
