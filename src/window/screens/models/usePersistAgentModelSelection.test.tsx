// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { onWindowEvent } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import { usePersistAgentModelSelection } from './usePersistAgentModelSelection';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * Reassigned on each render, so the test reads the hook's newest result and not the one from the
 * first render.
 */
let selection: ReturnType<typeof usePersistAgentModelSelection>;
function Selection() {
  selection = usePersistAgentModelSelection({ agentId: 'a', syncDefaultModel: false });
  return null;
}

test('of two quick choices the second one counts, and one that cannot be saved changes nothing', async () => {
  // Holds the resolvers of the pending saves in call order, which lets the test decide when each
  // save is answered.
  const answers: ((answer: object) => void)[] = [];
  installTestBridge({
    'agents:update': () => new Promise(resolve => answers.push(resolve)),
    'log:fromRenderer': () => undefined,
  });
  const toast = vi.fn();
  onWindowEvent('app:showToast', toast);
  const page = createRoot(document.createElement('div'));
  await act(async () =>
    page.render(
      <Provider store={store}>
        <Selection />
      </Provider>,
    ),
  );
  // The promise is returned inside an object. Returned bare, it would be awaited by the async
  // function, and choose could not finish before the save is answered.
  const choose = async (id: string) => {
    let saved!: Promise<boolean>;
    await act(async () => {
      saved = selection.persistAgentModelSelection({ id, name: id, providerKey: 'deepseek' });
    });
    return { saved };
  };
  const answer = (index: number, success: boolean) =>
    act(async () => answers[index]!(success ? { success, agent: { id: 'a' } } : { success, error: 'no' }));
  const chosen = () => store.getState().model.selectedModelByAgent.a?.id;

  const [first, second] = [await choose('first'), await choose('second')];
  // The first answer arrives when the second request is already the latest. It reports false,
  // leaves the store empty and keeps the busy flag on for the second.
  await answer(0, true);
  expect([await first.saved, chosen(), selection.isPersistingAgentModel]).toEqual([false, undefined, true]);
  await answer(1, true);
  expect([await second.saved, chosen(), selection.isPersistingAgentModel]).toEqual([true, 'second', false]);

  const third = await choose('third');
  // A failed save leaves 'second' from the step before in the store, clears the busy flag and
  // shows the single toast of the whole test.
  await answer(2, false);
  expect([await third.saved, chosen(), selection.isPersistingAgentModel]).toEqual([false, 'second', false]);
  expect(toast).toHaveBeenCalledTimes(1);
});
