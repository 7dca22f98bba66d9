// @vitest-environment happy-dom
import type { CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { onWindowEvent } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import type { PlanDecision } from '../assistant/AssistantTurnBlock';
import { usePlanConfirmation } from './usePlanConfirmation';

// React's act logs warnings unless this global marks the environment as a test.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const { setCurrentSession, setDraftCollaborationMode, updateSessionStatus } = coworkSlice.actions;

const onContinue = vi.fn<(...turn: unknown[]) => Promise<boolean>>();
const onConfirmed = vi.fn();
/**
 * Each render of Plan overwrites this, so the test reads what the hook returned last.
 */
let decision: PlanDecision = {};
function Plan({ session }: { session: CoworkSession }) {
  decision = usePlanConfirmation(session, onContinue, onConfirmed);
  return null;
}

test('a plan waits until the turn that carries it out was sent', async () => {
  installTestBridge({ 'log:fromRenderer': () => undefined });
  localStorage.setItem('crubel-language', 'en');
  const plan = (id: string) => ({ id, type: 'assistant', content: `<proposed_plan>${id}</proposed_plan>` });
  const messages = [plan('old'), plan('new')];
  const session = {
    id: 's',
    status: 'idle',
    messages,
    messagesOffset: 0,
    totalMessages: 2,
  } as unknown as CoworkSession;
  // The hook takes the session as a prop, but a confirmation looks it up in the store, so both
  // must hold it. The draft key below equals the session id, under which the hook looks for plan
  // mode.
  store.dispatch(setCurrentSession(session));
  store.dispatch(setDraftCollaborationMode({ draftKey: 's', mode: 'plan' }));
  await act(async () =>
    createRoot(document.createElement('div')).render(
      <Provider store={store}>
        <Plan session={session} />
      </Provider>,
    ),
  );
  const confirm = (messageId = 'new') => act(async () => decision.onConfirmPlan?.(messageId));
  const toasts: unknown[] = [];
  onWindowEvent('app:showToast', toast => toasts.push(toast));

  // An outdated plan is turned down silently, the newest one with a toast while the session runs.
  // Two attempts therefore leave one toast, and splice empties the list for the checks that
  // follow.
  await confirm('old');
  store.dispatch(updateSessionStatus({ sessionId: 's', status: 'running' }));
  await confirm();
  expect(onContinue).not.toHaveBeenCalled();
  expect(toasts.splice(0)).toHaveLength(1);

  store.dispatch(updateSessionStatus({ sessionId: 's', status: 'idle' }));
  // Three attempts follow: one refused, one that throws, one that succeeds.
  onContinue.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('No connection')).mockResolvedValue(true);
  await confirm();
  expect(toasts).toEqual([]);
  await confirm();
  // A thrown error reaches the user as a toast, and the plan can still be confirmed.
  expect(toasts).toEqual([{ error: expect.stringContaining('No connection') }]);
  expect(decision.planConfirmationMessageId).toBe('new');
  expect(onConfirmed).not.toHaveBeenCalled();

  // Success alone marks the plan as handled, withdraws the question and calls onConfirmed.
  await confirm();
  expect(decision.planConfirmationMessageId).toBeUndefined();
  expect(store.getState().cowork.planConfirmations.s?.state).toBe('handled');
  expect(onConfirmed).toHaveBeenCalled();
});
