/*
 * Checks the rules by which the model form becomes a stored model: what is refused, what is filled
 * in or left out, and where the model lands in the list. The cases share two stored models and
 * build from an empty form, so each names only the fields that matter to it.
 */
import { i18nService } from '@window/services/i18n';
import { beforeAll, expect, test } from 'vitest';
import { buildModel, emptyModelForm, type ModelForm, openModelForm, putModel, typeModelId } from './modelForm';
import { emptyCustomProvider } from './providerTable';

const models = [
  { id: 'gpt-4o', name: 'GPT', supportsVideo: true, customParams: {} },
  { id: 'kimi_k3', name: 'Kimi' },
];
const build = (form: Partial<ModelForm>, key = 'custom_0') =>
  buildModel(key, { ...emptyCustomProvider(), models }, { ...emptyModelForm, ...form });

beforeAll(() => i18nService.setLanguage('en', { persist: false }));

// 'Kimi K3' is refused beside 'kimi_k3', so a different spelling can still be a duplicate. The
// last row edits that very model and is not its own duplicate; it fails for its parameters
// instead. The message names n and top_p, but not seed.
test.each([
  ['custom_0', { id: ' ', name: 'n' }, /ID and a name/],
  ['custom_0', { id: 'x', name: ' ' }, /ID and a name/],
  ['ollama', { name: 'n' }, /Ollama/],
  ['lm-studio', {}, /LM Studio/],
  ['custom_0', { id: 'gpt-4o', name: 'n' }, /already has/],
  ['custom_0', { id: 'Kimi K3', name: 'n' }, /already has/],
  ['custom_0', { id: 'x', name: 'n', customParams: '[]' }, /JSON object/],
  ['custom_0', { id: 'x', name: 'n', customParams: 'null' }, /JSON object/],
  ['custom_0', { id: 'x', name: 'n', customParams: '{' }, /JSON object/],
  [
    'custom_0',
    { editedId: 'kimi_k3', id: 'kimi-k3', name: 'n', customParams: '{"top_p":1,"n":2,"seed":3}' },
    /: n, top_p$/,
  ],
])('%s refuses %j', (key, form, error) => {
  expect(build(form, key)).toEqual({ error: expect.stringMatching(error) });
});

test('a model is stored with what is known of it, and nothing empty', () => {
  // The id is trimmed but keeps its capitals, and empty parameters are not stored.
  expect(build({ id: ' GPT-4O ', name: ' Mine ', customParams: '{}' })).toEqual({
    model: { id: 'GPT-4O', name: 'Mine', supportsImage: false },
  });
  // For Ollama the id can stand in for a missing name.
  expect(build({ id: 'llama', name: '' }, 'ollama')).toMatchObject({ model: { name: 'llama' } });
  // supportsVideo comes from the opened model and must survive an edit of other fields.
  expect(build({ ...openModelForm(models[0]!), contextWindow: 64_000, customParams: '{"seed":1}' })).toMatchObject({
    model: { id: 'gpt-4o', supportsVideo: true, contextWindow: 64_000, customParams: { seed: 1 } },
  });
});

test('a model that the runtime drives in its own way gets that way’s values', () => {
  // The typed 32,000 gives way to the fixed size.
  expect(build({ editedId: 'kimi_k3', id: 'Kimi-K3', name: 'K', contextWindow: 32_000 })).toEqual({
    model: {
      id: 'Kimi-K3',
      name: 'K',
      supportsImage: true,
      supportsThinking: true,
      contextWindow: 1_048_576,
      supportsVideo: true,
      maxTokens: 8_192,
    },
  });
});

test('an edited model keeps its place', () => {
  const changed = { id: 'new', name: 'New' };
  // The old id finds the place, as the new one isn't in the list yet. Without an old id the model
  // is appended.
  expect(putModel(models, changed, 'gpt-4o')).toEqual([changed, models[1]]);
  expect(putModel(models, changed)).toEqual([...models, changed]);
});

test('the name follows the id until it is the user’s own', () => {
  // The second call sees a name equal to the old id and so still replaces it; 'Mine' differs from
  // the id and stays.
  const typed = typeModelId(typeModelId(emptyModelForm, 'a'), 'ab');
  expect(typed.name).toBe('ab');
  expect(typeModelId({ ...typed, name: 'Mine' }, 'abc').name).toBe('Mine');
});
