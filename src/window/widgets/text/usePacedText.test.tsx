// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { usePacedText } from './usePacedText';

function Text({ text, isGrowing }: { text: string; isGrowing: boolean }) {
  return usePacedText(text, isGrowing);
}

test('a burst is gathered, its end is drawn though nothing follows, and a complete text at once', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers();
  const container = document.createElement('div');
  const root = createRoot(container);
  const draw = async (text: string, isGrowing = true) => {
    await act(async () => root.render(<Text text={text} isGrowing={isGrowing} />));
    return container.textContent;
  };
  const wait = async (time: number) => {
    await act(async () => vi.advanceTimersByTime(time));
    return container.textContent;
  };

  expect(await draw('a')).toBe('a');
  expect(await draw('a b')).toBe('a');
  await wait(20);
  expect(await draw('a b c')).toBe('a');
  // The clock goes from 20 to 45 and so passes 40, the end of the interval since `a` was drawn at
  // 0. The timer draws the newest text; `a b` is never seen.
  expect(await wait(25)).toBe('a b c');
  await wait(50);
  // Another 50 is more than the interval, so this text needs no timer.
  expect(await draw('a b c d')).toBe('a b c d');
  // This one is held back, so the complete text after it has a wait to cut short.
  await draw('a b c d e');
  expect(await draw('a b c d e f', false)).toBe('a b c d e f');

  await act(async () => root.unmount());
  vi.useRealTimers();
});
