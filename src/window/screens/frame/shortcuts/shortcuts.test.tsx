// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config/configService';
import { CoworkUiEvent, onWindowEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { HOME_DRAFT_KEY } from '@window/state/cowork/state';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAskAi } from './useAskAi';
import { type FrameState, useGlobalShortcuts } from './useGlobalShortcuts';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * Stands in for the real frame, so the tests check which commands are called and not what they
 * change.
 */
const frame = {
  newTask: vi.fn(),
  showSettings: vi.fn(),
  showView: vi.fn(),
  toggleSidebar: vi.fn(),
  expandSidebar: vi.fn(),
  isSidebarCollapsed: false,
};
let root: Root;
let heard: unknown[];
let stopListening: () => void;

/**
 * Holds both hooks as the real frame would, plus an input that can take the focus.
 */
function Frame({ state }: { state: FrameState }) {
  useGlobalShortcuts(frame, state);
  useAskAi(() => frame.showView('cowork'));
  return <input />;
}

const draw = (state: Partial<FrameState> = {}) =>
  act(async () => root.render(<Frame state={{ isSettingsOpen: false, isBlocked: false, ...state }} />));

/** Returns whether the page handled the key. */
const press = (key: string, modifiers: KeyboardEventInit = { ctrlKey: true }) => {
  // It must bubble, because the listener sits on the document, and be cancelable, because
  // `defaultPrevented` would otherwise stay false.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers });
  (document.activeElement ?? document.body).dispatchEvent(event);
  return event.defaultPrevented;
};

beforeEach(async () => {
  vi.clearAllMocks();
  // Only these bindings come from the user; the others, such as the one for the sidebar, are the
  // defaults.
  const shortcuts = { newChat: '', openAgentTask3: 'Alt+3', openSettingsIm: 'Alt+I', openSettingsModel: 'Alt+M' };
  installTestBridge({}, { app_config: { language: 'en', language_initialized: true, shortcuts } });
  // Must precede the drawing and the key presses, which read the bindings from this service.
  await configService.init();
  heard = [];
  stopListening = onWindowEvent(CoworkUiEvent.ShortcutOpenAgentTaskSlot, detail => heard.push(detail));
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await draw();
});
afterEach(async () => {
  // This listener was added outside React, so unmounting does not remove it.
  stopListening();
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

test('the bindings of the user count, and those without a page do nothing', () => {
  expect(press('n')).toBe(false);
  expect(frame.newTask).not.toHaveBeenCalled();
  // Ctrl and Meta both count for the same binding. An additional Alt or a repeated key does not,
  // so two of these four presses toggle the sidebar.
  expect(press('b')).toBe(true);
  expect(press('b', { metaKey: true })).toBe(true);
  expect(press('b', { ctrlKey: true, altKey: true })).toBe(false);
  expect(press('b', { ctrlKey: true, repeat: true })).toBe(false);
  expect(frame.toggleSidebar).toHaveBeenCalledTimes(2);
  press('m', { altKey: true });
  expect(frame.showSettings).toHaveBeenCalledExactlyOnceWith({ initialTab: 'model' });
  expect(press('i', { altKey: true })).toBe(false);
  press('3', { altKey: true });
  // Alt+3 belongs to the third slot action, whose index 2 becomes slot 3.
  expect(heard).toEqual([{ slot: 3 }]);
  expect(frame.expandSidebar).toHaveBeenCalledOnce();
});

test('keys belong to text fields, dialogs and the settings first', async () => {
  // With the focus in the input, the key is dispatched there and bubbles up to the document, where
  // it is left alone as typing.
  document.querySelector('input')!.focus();
  expect(press(',')).toBe(false);
  document.querySelector('input')!.blur();
  await draw({ isBlocked: true });
  expect(press(',')).toBe(false);
  // Open settings let through only the actions listed for them, so the key that opens them does
  // nothing here.
  await draw({ isSettingsOpen: true });
  expect(press(',')).toBe(false);
  await draw();
  // The listener was registered once, at mounting. That it works again shows that it reads the
  // latest state.
  expect(press(',')).toBe(true);
  expect(frame.showSettings).toHaveBeenCalledOnce();
});

test('any screen can begin a task with a prompt', async () => {
  vi.useFakeTimers();
  const focused: unknown[] = [];
  const stop = onWindowEvent(CoworkUiEvent.FocusInput, detail => focused.push(detail));
  store.dispatch(coworkSlice.actions.setCurrentSessionId('open'));
  // A prompt of mere spaces is ignored before anything is touched, so the open session stays.
  raiseWindowEvent('app:ask-ai', '   ');
  expect(store.getState().cowork.currentSessionId).toBe('open');
  raiseWindowEvent('app:ask-ai', 'first');
  // The second request replaces the draft and cancels the pending focus of the first. Its spaces
  // are kept.
  raiseWindowEvent('app:ask-ai', ' second ');
  expect(store.getState().cowork).toMatchObject({
    currentSessionId: null,
    draftPrompts: { [HOME_DRAFT_KEY]: ' second ' },
  });
  // 60 ms lies just beyond the focus delay of 50 ms, and one event must come, not two.
  vi.advanceTimersByTime(60);
  expect(focused).toEqual([{ text: ' second ' }]);
  stop();
  vi.useRealTimers();
});
