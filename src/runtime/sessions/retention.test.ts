/*
 * Checks which session keys `outdatedSessions` reports, with all times counted in days so that the
 * limits can be worked out by hand.
 */
import type { SessionEntry } from '@shared/runtime';
import { expect, test } from 'vitest';
import { outdatedSessions } from './retention';

const DAY_MS = 86_400_000;
const session = (key: string, day: number): [string, SessionEntry] => [
  key,
  { sessionId: key, updatedAt: day * DAY_MS },
];

test('old sessions go, and runs that a job has too many of', () => {
  // All 201 runs are recent enough, from day 9 to day 9.2. Run 0 is the oldest and exceeds the 200
  // that a job may keep.
  const many = Array.from({ length: 201 }, (_, index) => session(`agent:main:cron:b:run:${index}`, 9 + index / 1_000));
  const sessions = [
    session('agent:main:cron:a:run:old', 1),
    session('agent:main:cron:a:run:new', 9),
    session('agent:main:crubelai:mine', 0),
    session('agent:main:crubelai:used', 6),
    ...many,
  ];
  // On day 10, runs must be from day 3 or later, and other sessions from day 5 or later.
  const config = { cron: { sessionRetention: '7d' }, session: { maintenance: { pruneAfter: '5d' } } };
  expect(outdatedSessions(sessions, config, 10 * DAY_MS)).toEqual({
    runs: ['agent:main:cron:a:run:old', 'agent:main:cron:b:run:0'],
    others: ['agent:main:crubelai:mine'],
  });
  expect(outdatedSessions(sessions, {}, 10 * DAY_MS)).toEqual({ runs: ['agent:main:cron:b:run:0'], others: [] });
});

test('nothing is outdated while the clock seems to be wrong', () => {
  const config = { session: { maintenance: { pruneAfter: '365d' } } };
  const sessions = [session('agent:main:crubelai:old', 1), session('agent:main:crubelai:used', 500)];
  expect(outdatedSessions(sessions, config, 501 * DAY_MS).others).toEqual(['agent:main:crubelai:old']);
  // The last use was on day 500, far more than 30 days ago, so the clock is not believed.
  expect(outdatedSessions(sessions, config, 5_000 * DAY_MS).others).toEqual([]);
  // Today's work was done with the wrong clock.
  const today = session('agent:main:crubelai:today', 4_999.9);
  // Used 0.1 days ago, which is less than the full day that counts as evidence.
  expect(outdatedSessions([...sessions, today], config, 5_000 * DAY_MS).others).toEqual([]);
});
