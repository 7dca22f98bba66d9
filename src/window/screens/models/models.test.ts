/*
 * Checks the rules behind the model list without rendering anything: sizes and places, icons,
 * which models can be chosen, and which model an agent shows. Plain objects built by two small
 * helpers stand in for models and DOM rectangles, so a case names just the fields it depends on.
 */
import type { Model } from '@window/services/models/model';
import { expect, test } from 'vitest';
import { resolveAgentModelSelection } from './agentModel';
import { isProvidedModel } from './groups';
import { chooseDropdownSide, placeHoverCard, resolveDropdownListMaxHeight, resolveHoverCardTop } from './layout';
import { canBeChosen, hasHoverCard, isModelAgenticBlocked, resolveModelIconProviderKey } from './modelFacts';

const model = (fields: Partial<Model> = {}): Model => ({ id: 'm', name: 'M', providerKey: 'deepseek', ...fields });
const rect = (left: number, top: number, width: number, height: number) =>
  ({ left, top, right: left + width, bottom: top + height }) as DOMRect;
const blocked = model({ isServerModel: true, runtimeProfile: 'moonshot-kimi-k3' });

// The borders, tabs and footer take 2 + 49 + 33 = 84 px. So 500 leaves 416, cut to the maximum of
// 288, and 300 leaves 216. In the last row 150 - 51 = 99 is raised to the minimum of 116.
test.each([
  [500, true, true, 288],
  [300, true, true, 216],
  [150, true, false, 116],
])('%i px with tabs %s and footer %s leave %i for the list', (space, hasTabs, hasFooter, height) => {
  expect(resolveDropdownListMaxHeight(space, hasTabs, hasFooter)).toBe(height);
});

test('list and card stay in the window', () => {
  // Margin and gap take 12 px on either side. Below the trigger 760 - 730 - 12 = 18 px remain,
  // above it 700 - 12 = 688.
  expect(chooseDropdownSide(rect(0, 700, 100, 30), 760)).toEqual({ side: 'top', space: 688 });
  expect(chooseDropdownSide(rect(0, 10, 100, 30), 760)).toEqual({ side: 'bottom', space: 708 });
  expect([
    resolveHoverCardTop(700, 100, 760),
    resolveHoverCardTop(700, 900, 760),
    resolveHoverCardTop(50, 99, 760),
  ]).toEqual([652, 8, 50]);
  // The card needs 220 + 8 = 228 px to the right of the list's edge at 700. A width of 928 just
  // fits; one pixel less moves the card to 400 - 8 - 220 = 172.
  expect(placeHoverCard(rect(400, 0, 300, 300), 928).left).toBe(708);
  expect(placeHoverCard(rect(400, 0, 300, 300), 927).left).toBe(172);
});

test('a model of the account gets the mark that its name tells', () => {
  const server = (name: string) => resolveModelIconProviderKey(model({ name, providerKey: 'crubelai-server' }));
  expect([server('DeepSeek V4'), server('豆包'), server('Other')]).toEqual(['deepseek', 'doubao', 'crubelai-server']);
  expect(resolveModelIconProviderKey(model({ name: 'GPT' }))).toBe('deepseek');
});

test('what cannot work on tasks cannot be chosen', () => {
  expect([blocked, model({ accessible: false }), model()].map(canBeChosen)).toEqual([false, false, true]);
  expect(isModelAgenticBlocked({ ...blocked, agenticReady: true })).toBe(false);
  expect(isModelAgenticBlocked({ ...blocked, isServerModel: false })).toBe(false);
  // A multiplier of 0 counts as unknown, so it opens no card. The blocked model has no facts to
  // show, but being blocked is reason enough for one.
  expect([model({ costMultiplier: 0 }), model({ supportsImage: true }), blocked].map(hasHoverCard)).toEqual([
    false,
    true,
    true,
  ]);
  expect([model(), model({ providerKey: undefined })].map(isProvidedModel)).toEqual([true, false]);
});

test('a session’s model goes before its agent’s, even when it is gone', () => {
  const known = model();
  const fallbackModel = model({ id: 'fallback' });
  const resolve = (sessionModel: string, agentModel: string) => {
    const found = resolveAgentModelSelection({ sessionModel, agentModel, availableModels: [known], fallbackModel });
    return [found.selectedModel.id, found.usesFallback, found.hasInvalidExplicitModel];
  };
  expect(resolve('deepseek/m', 'deepseek/other')).toEqual(['m', false, false]);
  expect(resolve('deepseek/gone', 'deepseek/m')).toEqual(['fallback', true, true]);
  // A blank session model counts as not set, so the agent's model is used and nothing is reported
  // as invalid.
  expect(resolve(' ', 'deepseek/m')).toEqual(['m', false, false]);
  expect(resolve('', 'deepseek/gone')).toEqual(['fallback', true, false]);
});
