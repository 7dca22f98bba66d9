/*
 * Tests how a runtime key is resolved to a stored session, and how sessions that belong to an IM
 * conversation are told apart through their parents. Rows are inserted by SQL with just the
 * columns that the lookups read, into a database that is new for each test.
 */
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test } from 'vitest';
import {
  isCoworkSessionBoundToIm,
  resolveCoworkSessionIdByOpenClawSessionKey,
  resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey,
} from './localSessionResolver';

let db: ReturnType<typeof createTestDatabase>;

beforeEach(() => {
  db = createTestDatabase();
});

function addSession(id: string, { parent, key }: { parent?: string; key?: string } = {}) {
  db.prepare('INSERT INTO cowork_sessions (id, parent_session_id, claude_session_id) VALUES (?, ?, ?)').run(
    id,
    parent ?? null,
    key ?? null,
  );
}

function bindToIm(id: string) {
  db.prepare(
    `INSERT INTO im_session_mappings (im_conversation_id, platform, cowork_session_id, created_at, last_active_at)
     VALUES ('c', 'telegram', ?, 1, 1)`,
  ).run(id);
}

// Session `y` has stored the key that names `x`, so the first case shows that a stored key wins.
// The second is stored nowhere and is found by its name, after trimming.
test.each([
  ['agent:main:crubelai:x', 'y'],
  [' agent:other:crubelai:y ', 'y'],
  ['crubelai:x', 'x'],
  ['agent:main:crubelai:gone', null],
  ['agent:main:telegram:direct:1', null],
  ['', null],
  [undefined, null],
])('finds the session of the key %j', (key, id) => {
  addSession('x');
  addSession('y', { key: 'agent:main:crubelai:x' });
  expect(resolveCoworkSessionIdByOpenClawSessionKey(db, key)).toBe(id);
});

// From 15 the walk visits 15 down to 0, which makes 16 sessions and reaches the bound one. From 16
// it ends at 1, one short of it.
test('counts a session among those of IM when one of the last 16 in its line is', () => {
  addSession('0');
  for (let index = 1; index <= 16; index++) addSession(String(index), { parent: String(index - 1) });
  bindToIm('0');
  expect([isCoworkSessionBoundToIm(db, '15'), isCoworkSessionBoundToIm(db, '16')]).toEqual([true, false]);
  expect(resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey(db, 'crubelai:1')).toBeNull();
  expect(resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey(db, 'crubelai:16')).toBe('16');
});

// The walk goes from `a` to `b` and stops when `a` comes up again.
test('ends at a loop of parents', () => {
  addSession('a', { parent: 'b' });
  addSession('b', { parent: 'a' });
  expect(isCoworkSessionBoundToIm(db, 'a')).toBe(false);
});
