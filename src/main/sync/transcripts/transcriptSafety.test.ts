/*
 * Runs the transcript check on a real temporary state directory, because links and real paths
 * matter to it. Before each test the sessions directory gets a five-byte `one.jsonl` and a link to
 * a file outside it. A test then writes a session store with `storeEntry` if it needs one and
 * calls `inspect`, which looks up the entry `k`.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  buildOpenClawTranscriptOversizedError,
  classifyOpenClawTranscriptSize,
  inspectOpenClawTranscriptSafety,
} from './transcriptSafety';

let stateDir: string;
let sessionsDir: string;

beforeEach(() => {
  stateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'transcripts-'));
  sessionsDir = path.join(stateDir, 'agents/main/sessions');
  fs.mkdirSync(sessionsDir, { recursive: true });
  fs.writeFileSync(path.join(sessionsDir, 'one.jsonl'), '12345');
  fs.writeFileSync(path.join(stateDir, 'elsewhere.jsonl'), 'x');
  // The link lies inside the sessions directory and its target does not, so only a comparison of
  // real paths can reject it.
  fs.symlinkSync(path.join(stateDir, 'elsewhere.jsonl'), path.join(sessionsDir, 'link.jsonl'));
});
afterEach(() => fs.rmSync(stateDir, { recursive: true }));

const inspect = (agentId = 'main') => inspectOpenClawTranscriptSafety({ stateDir, agentId, sessionKey: 'k' });
const storeEntry = (entry: unknown) =>
  fs.writeFileSync(path.join(sessionsDir, 'sessions.json'), JSON.stringify({ k: entry }));

// Three levels up from `agents/main/sessions` is the state directory, where `elsewhere.jsonl` does
// exist: the first entry's file is refused for its place, and `sessionId` then supplies another.
test.each([
  [{ sessionFile: '../../../elsewhere.jsonl', sessionId: 'one' }, 'one.jsonl'],
  [{ sessionFile: 'link.jsonl', sessionId: 'one' }, 'one.jsonl'],
  [{ sessionFile: ' one.jsonl ' }, 'one.jsonl'],
])('finds the transcript of %j inside the sessions directory', (entry, file) => {
  storeEntry(entry);
  expect(inspect()).toEqual({
    status: 'safe',
    transcriptBytes: 5,
    transcriptPath: fs.realpathSync(path.join(sessionsDir, file)),
  });
});

test.each([
  [{ sessionId: '../one' }, 'transcript_path_unresolved'],
  [{ sessionFile: 'link.jsonl' }, 'transcript_path_unresolved'],
  [{ sessionId: 'gone' }, 'transcript_missing'],
  [['one'], 'session_entry_missing'],
])('cannot tell for %j', (entry, reason) => {
  storeEntry(entry);
  expect(inspect()).toMatchObject({ status: 'unknown', reason });
});

test('cannot tell without a store, or for an agent that leaves its directory', () => {
  expect(inspect()).toMatchObject({ reason: 'session_store_missing' });
  // Seen from `agents`, `../../x/sessions` climbs above the state directory, so the check ends
  // before it looks for a store.
  expect(inspect('../../x')).toMatchObject({ reason: 'invalid_agent_sessions_path' });
  fs.writeFileSync(path.join(sessionsDir, 'sessions.json'), '{');
  expect(inspect()).toMatchObject({ reason: 'session_store_invalid' });
});

test('draws the lines at 32 and 64 MiB', () => {
  const sizes = [33_554_431, 33_554_432, 67_108_863, 67_108_864];
  expect(sizes.map(classifyOpenClawTranscriptSize)).toEqual([
    'safe',
    'compaction_required',
    'compaction_required',
    'blocked',
  ]);
  // Without a size the message shows the limit in its place.
  expect(buildOpenClawTranscriptOversizedError({ status: 'blocked' }).message).toBe(
    'OPENCLAW_ACTIVE_TRANSCRIPT_OVERSIZED: active OpenClaw transcript is 67108864 bytes; safe limit is 67108864 bytes',
  );
});
