// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EngineStartupOverlay } from './EngineStartupOverlay';
import { readSplashTipIndex } from './startupTips';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
let bridge: ReturnType<typeof installTestBridge>;

/**
 * Every helper that draws, emits or moves the clock runs inside `act`, so effects and state
 * updates are done before the next expectation.
 */
const draw = (bootstrapping: boolean) =>
  act(async () => root.render(<EngineStartupOverlay bootstrapping={bootstrapping} />));
const tell = (phase: string, progressPercent?: number) =>
  act(async () => bridge.emit('openclaw:engine:onProgress', { phase, progressPercent }));
const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms));
const overlay = () => document.querySelector('[role="status"]');
/**
 * Gives the position of the lit dot, or -1 when no dot is lit or the overlay is gone.
 */
const tip = () => [...document.querySelectorAll('.splash-dot')].findIndex(dot => dot.matches('.splash-dot-active'));

beforeEach(async () => {
  vi.useFakeTimers();
  // Read only when the tips are first drawn. After that the remembered tip wins, so writing 3
  // again would not bring the later overlays back to it.
  sessionStorage.setItem('crubel-splash-tip-index', '3');
  bridge = installTestBridge({ 'openclaw:engine:getStatus': () => ({ success: false }) });
  i18nService.setLanguage('en', { persist: false });
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(async () => {
  await act(async () => root.unmount());
  vi.useRealTimers();
});

test('it takes over from the start-up screen, and tells of long starts only', async () => {
  await draw(true);
  expect(overlay()!.className).not.toContain('animate-appear');
  expect(tip()).toBe(3);
  await wait(5_000);
  expect(tip()).toBe(4);
  await tell('starting');
  // `bootstrapping` ends while the phase is still starting. The overlay was visible just before,
  // so it stays without the wait, and the tip does not jump.
  await draw(false);
  expect(tip()).toBe(4);
  await tell('running');
  expect(overlay()).toBeNull();

  await tell('starting');
  // 1,000 ms is below the patience of 1,500 ms. The phase change cancels the timer, so even 5,000
  // ms later nothing appears.
  await wait(1_000);
  await tell('running');
  await wait(5_000);
  expect(overlay()).toBeNull();
  // 150 lies beyond the range on purpose: the overlay must show 100%.
  await tell('starting', 150);
  await wait(1_500);
  expect(overlay()!.className).toContain('animate-appear');
  expect([tip(), overlay()!.textContent]).toEqual([4, expect.stringContaining('100%')]);
  expect(overlay()!.textContent).not.toContain('longer than usual');
  // The slow hint counts from the moment the overlay appears, not from the start of the engine.
  await wait(15_000);
  expect(overlay()!.textContent).toContain('longer than usual');
});

// There are six tips, so 5 is the last valid index. One beyond the list, a negative one and a
// fraction fall back to the first tip.
test.each([
  ['5', 5],
  ['7', 0],
  ['-1', 0],
  ['2.5', 0],
  ['', 0],
])('the stored tip "%s" is the one with index %i', (stored, index) => {
  sessionStorage.setItem('crubel-splash-tip-index', stored);
  expect(readSplashTipIndex()).toBe(index);
});
