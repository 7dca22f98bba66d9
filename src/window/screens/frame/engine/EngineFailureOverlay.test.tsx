// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { EngineFailureOverlay } from './EngineFailureOverlay';

// React warns about updates wrapped in act unless this global is set, so it is stubbed before the
// first render.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

test('a repair that takes the engine through a start still tells why it failed', async () => {
  // Will hold the resolver of the repair request, so the repair stays pending until the test
  // answers it.
  let finish = (_answer: unknown) => {};
  const bridge = installTestBridge({
    'openclaw:engine:repairGatewayState': () =>
      new Promise(resolve => {
        finish = resolve;
      }),
  });
  i18nService.setLanguage('en', { persist: false });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const draw = (phase: string) =>
    act(async () => root.render(<EngineFailureOverlay status={{ phase, canRetry: true } as never} />));
  const press = (name: string) =>
    act(async () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.click());

  await draw('error');
  await press('Quick repair');
  await draw('starting');
  // Starting is not a failed phase, so nothing is drawn, but the component stays mounted and
  // remembers the running repair.
  expect(document.querySelector('button')).toBeNull();
  await draw('error');
  await press('Restart engine'); // one thing at a time
  await act(async () => finish({ success: false, error: 'The disk is full.' }));
  expect(document.body.textContent).toContain('The disk is full.');
  // The one call is the repair; the press on the restart button was dropped while it ran.
  expect(bridge.calls).toHaveLength(1);
  await act(async () => root.unmount());
});
