/*
 * Two jobs show the two reasons for which a run goes: its age and the number of runs of its job.
 */
import type { SessionEntry } from '@shared/runtime';
import { expect, test } from 'vitest';
import { outdatedRuns } from './retention';

const DAY_MS = 86_400_000;
const session = (key: string, updatedAt: number): [string, SessionEntry] => [key, { sessionId: key, updatedAt }];

test('old runs go, and those that a job has too many of', () => {
  // One more than the 200 a job may keep. Index 0 is the oldest, so it falls out.
  const many = Array.from({ length: 201 }, (_, index) => session(`agent:main:cron:b:run:${index}`, 9 * DAY_MS + index));
  const sessions = [
    session('agent:main:cron:a:run:old', DAY_MS),
    session('agent:main:cron:a:run:new', 9 * DAY_MS),
    session('agent:main:crubelai:mine', 0),
    ...many,
  ];
  // Seven days back is day 3: day 1 is older, day 9 is not.
  const now = 10 * DAY_MS;
  expect(outdatedRuns(sessions, '7d', now)).toEqual(['agent:main:cron:a:run:old', 'agent:main:cron:b:run:0']);
  expect(outdatedRuns(sessions, undefined, now)).toEqual(['agent:main:cron:b:run:0']);
});
