/*
 * Tests `Sessions` on real files in a temporary directory, including broken stores, interrupted
 * runs, restarts and cleanup. Most tests prepare files or entries, act through `Sessions` or
 * `sweep`, and then compare the entries in memory with what the directory contains. The open
 * instance is shared with the cleanup after each test, which must stop its file watcher before the
 * directory goes.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { SessionEntry } from '@shared/runtime/sessions';
import { until } from '@support/until';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { failedResult, type StoredMessage, userMessage } from './message';
import { Sessions } from './sessions';
import { sweep } from './sweep';

const key = 'agent:main:crubelai:one';
let stateDir: string;
let dir: string;
let store: string;
let sessions: Sessions | undefined;

beforeEach(() => {
  stateDir = mkdtempSync(join(tmpdir(), 'sessions-'));
  dir = join(stateDir, 'agents/main/sessions');
  store = join(dir, 'sessions.json');
  mkdirSync(dir, { recursive: true });
});
afterEach(() => {
  sessions?.dispose();
  rmSync(stateDir, { recursive: true, force: true });
});

/**
 * The constructor reads the stores of all agents it finds, so a test must write its store before
 * calling this.
 */
const open = () => {
  sessions = new Sessions(stateDir);
  return sessions;
};

test('finds every conversation of a broken store again, as old as its last message', () => {
  const used = new Date('2026-03-04T05:06:07Z');
  const write = (sessionId: string, lastUsed: Date) => {
    // The instructions make this line longer than the 64 KiB that are read at once, so finding its
    // end takes a second read.
    const head = { type: 'session', sessionId, sessionKey: key, createdAt: 1, instructions: 'x'.repeat(100_000) };
    writeFileSync(join(dir, `${sessionId}.jsonl`), `${JSON.stringify(head)}\n`);
    utimesSync(join(dir, `${sessionId}.jsonl`), lastUsed, lastUsed);
  };
  // Both files name the same key. The one with the later modification time must win.
  write('before', new Date(0));
  write('latest', used);
  writeFileSync(store, '{ half');

  expect(open().find(key)).toMatchObject({ sessionId: 'latest', updatedAt: used.getTime(), status: 'done' });
  expect(readdirSync(dir).filter(name => name.includes('.broken-'))).toHaveLength(1);
  expect(JSON.parse(readFileSync(store, 'utf8'))).toHaveProperty([key]);
});

test('puts its own store back where somebody has spoilt it', async () => {
  open().change(key, { thinkingLevel: 'low' });
  // The watcher notices the change later, hence the wait. Since the spoilt text is no record, the
  // entries in memory are written again.
  const own = readFileSync(store, 'utf8');
  writeFileSync(store, 'spoilt');
  await until(() => readFileSync(store, 'utf8') === own, 'the store');
});

test('starts although an interrupted conversation cannot be read', () => {
  const entry: SessionEntry = { sessionId: 'unreadable', updatedAt: 1, status: 'running' };
  writeFileSync(store, JSON.stringify({ [key]: entry, 'agent:main:main': { ...entry, sessionId: 'readable' } }));
  // A directory in place of the conversation file makes reading it fail.
  mkdirSync(join(dir, 'unreadable.jsonl'));
  open().endInterruptedRuns();
  // The status changes before the conversation is opened, so the unreadable one is marked as
  // killed too.
  expect([...sessions!.all()].map(([, { status }]) => status)).toEqual(['killed', 'killed']);
  expect(() => sessions!.transcript(key)).toThrow();
});

test('reads one result for each call, whatever ended gateways have left', () => {
  const call: StoredMessage = {
    role: 'assistant',
    content: ['a', 'b'].map(id => ({ type: 'toolCall', id, name: 'exec', arguments: {} })),
    timestamp: 1,
  };
  const closed = failedResult({ id: 'a', name: 'exec' }, 'Stopped.');
  // The file has two results for `a` and none for `b`. Reading must drop the duplicate and supply
  // the missing one.
  const lines = [call, closed, closed].map(message => JSON.stringify({ type: 'message', message }));
  const { sessionId } = open().change(key, {});
  // Written before the first `transcript` call, because an opened conversation stays in memory and
  // would not be read again. The last line is cut off, as after an interrupted write.
  writeFileSync(join(dir, `${sessionId}.jsonl`), `${lines.join('\nnot json\n')}\n{"half`);
  const results = sessions!.transcript(key).history(9).slice(1);
  expect(results.map(result => result.role === 'toolResult' && result.toolCallId)).toEqual(['a', 'b']);
});

test('starts an idle conversation afresh with its settings and the instructions it was given', () => {
  const instructions = '[Kelvra Vorlo Code system instructions]\nBe kind.';
  const old = open().change(key, { thinkingLevel: 'low', totalTokens: 9 }).sessionId;
  sessions!.transcript(key).append(userMessage(`${instructions}\n## Local Time Context\nNoon.`));
  sessions!.restart(key);

  const entry = sessions!.find(key)!;
  // The token count belonged to the old conversation and is gone, while the thinking level is a
  // setting and stays.
  expect(entry).toEqual({
    sessionId: expect.any(String),
    earlierSessionIds: [old],
    updatedAt: expect.any(Number),
    thinkingLevel: 'low',
  });
  // The instructions end where the local time section begins, so `Noon.` is not carried over.
  expect(sessions!.transcript(key)).toMatchObject({ messages: [], instructions });
  const names = readdirSync(dir).filter(name => name.includes('.jsonl'));
  expect(names).toHaveLength(2);
  expect(names).toContain(`${entry.sessionId}.jsonl`);
  expect(names.some(name => name.startsWith(`${old}.jsonl.deleted.`))).toBe(true);

  // The earlier session ids in the entry lead to the archived conversation, so that file goes as
  // well.
  sessions!.remove([key], true);
  expect(readdirSync(dir)).toEqual(['sessions.json']);
});

test('puts old runs of jobs away with their entry, and deletes what nobody has used for long', () => {
  const run = 'agent:main:cron:tea:run:1';
  const helper = 'agent:main:subagent:1';
  open();
  for (const name of [run, helper, key, 'agent:main:main']) sessions!.transcript(name).append(userMessage('Hello'));
  // The helper was used just now. It goes because the run it worked for goes.
  sessions!.change(helper, { helper: { of: run, label: 'Helper' } });
  const { sessionId } = sessions!.change(run, { updatedAt: 0 });
  sessions!.change(key, { updatedAt: 0 });
  // A use between 1 and 30 days ago makes the clock plausible. Without one, `outdatedSessions`
  // would report nothing.
  sessions!.change('agent:main:main', { updatedAt: Date.now() - 2 * 86_400_000 });
  const current = { cron: { sessionRetention: '7d' }, session: { maintenance: { pruneAfter: '365d' } } };
  sweep({ sessions: sessions!, config: { current } }, { isBusy: () => false });
  expect([...sessions!.all()].map(([name]) => name)).toEqual(['agent:main:main']);
  // What remains is the store, the conversation of `agent:main:main` and the archived run.
  expect(readdirSync(dir)).toHaveLength(3);

  // Files are matched by the part of their name before the first dot, so the archived run is found
  // by its session id.
  sessions!.deleteConversations('main', [sessionId]);
  expect(readdirSync(dir)).toHaveLength(2);
});
