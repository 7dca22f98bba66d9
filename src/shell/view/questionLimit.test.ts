import { expect, test, vi } from 'vitest';
import { QuestionLimit } from './questionLimit';

test('a page that asks at once after each answer is silenced until the user goes elsewhere', () => {
  vi.useFakeTimers();
  const limit = new QuestionLimit();
  const ask = (pause: number) => {
    vi.advanceTimersByTime(pause);
    const mayAsk = limit.ask();
    limit.answered();
    return mayAsk;
  };
  expect([ask(0), ask(50), ask(50), ask(400), ask(50)]).toEqual([true, true, true, true, true]);
  expect([ask(50), ask(50), ask(50), ask(50_000)]).toEqual([true, true, false, false]);
  expect(limit.isEndless).toBe(false);
  for (let more = 0; more < 40; more++) ask(50);
  expect(limit.isEndless).toBe(true);
  limit.reset();
  expect([ask(0), limit.isEndless]).toEqual([true, false]);
  vi.useRealTimers();
});
