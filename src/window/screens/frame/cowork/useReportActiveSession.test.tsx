// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { useReportActiveSession } from './useReportActiveSession';

/**
 * Gives the hook a component to run in, since hooks cannot be called outside one.
 */
function View({ sessionId }: { sessionId: string | null }) {
  useReportActiveSession(sessionId);
  return null;
}

test('the main process knows what is on screen, from the first moment on', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const bridge = installTestBridge({ 'cowork:session:setActive': () => ({ success: true }) });
  const root = createRoot(document.createElement('div'));
  // Four renders lead to three reports: the initial null is sent at once, and the repeated s1
  // leaves the effect's dependency unchanged, so it does not run again.
  for (const sessionId of [null, 's1', 's1', null]) {
    await act(async () => root.render(<View sessionId={sessionId} />));
  }
  expect(bridge.calls.map(({ args }) => args)).toEqual([[null], ['s1'], [null]]);
  await act(async () => root.unmount());
});
