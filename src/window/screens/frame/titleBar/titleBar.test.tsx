// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { WindowsAppTitleBar } from './WindowsAppTitleBar';

// Tells React that updates are wrapped in act, which otherwise warns about the environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
// Unmounts before the page is emptied, so that effects clean up while their elements still exist.
afterEach(async () => {
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

/**
 * The platform is read while rendering, so the bridge has to be replaced before the first render.
 * The property stays configurable because each case defines it again. The answer true makes the
 * middle button start as Restore.
 */
async function draw(platform: string, frameless: boolean) {
  const bridge = installTestBridge({ 'window:isMaximized': () => true });
  const value = { ...window.desktopBridge, platform, frameless };
  Object.defineProperty(window, 'desktopBridge', { value, configurable: true });
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<WindowsAppTitleBar onNewChat={() => {}} newChatLabel="New task" />));
  const called = () => bridge.calls.map(({ channel }) => channel).filter(channel => channel.startsWith('window:'));
  return { ...bridge, called };
}

const button = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`);

// Each row fails one of the two conditions: a wrong platform with a frameless window, or the right
// platform with a system frame.
test.each([
  ['linux', true],
  ['darwin', true],
  ['win32', false],
])('there is no title bar on %s (frameless: %s), nor a question about it', async (platform, frameless) => {
  const { called } = await draw(platform, frameless);
  expect(document.querySelector('header')).toBeNull();
  expect(called()).toEqual([]);
});

test('where the system draws no frame, the page has the window buttons', async () => {
  const { called, emit } = await draw('win32', true);
  expect(button('New task')).toBeTruthy();
  button('Restore')!.click();
  // Full screen makes the double click below have no effect, so the expected list holds a single
  // toggle, the one from Restore.
  await act(async () => emit('window:state-changed', { isMaximized: false, isFullscreen: true, isFocused: false }));
  // Sent to the strip itself, since a button would stop the event before the strip's handler could
  // be tested.
  button('Maximize')!.parentElement!.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  button('Minimize')!.click();
  button('Close')!.click();
  expect(called()).toEqual(['window:isMaximized', 'window:toggleMaximize', 'window:minimize', 'window:close']);
});
