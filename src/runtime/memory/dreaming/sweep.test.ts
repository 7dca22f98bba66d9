/*
 * Checks how sentences are merged into a memory file, and runs whole sweeps against a scripted
 * model. Each sweep gets its own temporary home with one note from the day before. The helper
 * `run` hands back the files and the request, so the tests can compare what the model was asked,
 * what it answered and what reached the disk.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startScriptedModel, type Turn } from '@support/scriptedModel';
import { expect, onTestFinished, test } from 'vitest';
import { findModel } from '../../models/catalog';
import { addLastingEntries } from './lastingEntries';
import { sweep } from './sweep';

test.each([
  ['an empty file', '', '## Learnt from notes\n\n- Likes tea\n'],
  [
    'other sections',
    '# Memory\n- a\n\n## More\n- b\n',
    '# Memory\n- a\n\n## More\n- b\n\n## Learnt from notes\n\n- Likes tea\n',
  ],
  [
    'its section in the middle',
    '## Learnt from notes\n\n- a\n\n## More\n- b\n',
    '## Learnt from notes\n\n- a\n- Likes tea\n\n## More\n- b\n',
  ],
  ['the same entry elsewhere', '- Likes tea\n', '- Likes tea\n'],
])('adds an entry to %s', (_, content, expected) => {
  // The first two sentences become the same text once cleaned and the third is blank, so one entry
  // is left.
  expect(addLastingEntries(content, [' - Likes\ntea ', 'Likes tea', ' ']).content).toBe(expected);
});

/**
 * One usable choice, one that cites a note which does not exist, and one that is no object. The
 * last two must be dropped without spoiling the first.
 */
const chosen = (sentence: string, diary = 'Quiet.') =>
  JSON.stringify({ remember: [{ notes: [1], sentence }, { notes: [99], sentence: 'Invented' }, 'x'], diary });

/** Runs a sweep over one note, and returns what it has written. */
async function run(turn: Turn, memory = '') {
  const model = await startScriptedModel([turn]);
  const home = mkdtempSync(join(tmpdir(), 'sweep-'));
  onTestFinished(async () => {
    rmSync(home, { recursive: true });
    await model.stop();
  });
  const workspace = join(home, 'workspace');
  mkdirSync(join(workspace, 'memory'), { recursive: true });
  // Without a zone this is local time, so the diary's date is the same wherever the test runs.
  const now = new Date('2026-05-02T12:00:00');
  writeFileSync(join(workspace, 'memory/2026-05-01.md'), '- Drinks tea\n');
  writeFileSync(join(workspace, 'MEMORY.md'), memory);
  const provider = { baseUrl: model.url, api: 'openai-completions', apiKey: 'k', models: [{ id: 'model' }] };
  const found = findModel({ models: { providers: { test: provider } } }, 'test/model');
  const owner = { stateDir: home, agentId: 'main', workspace };
  const sweeping = sweep(owner, found, new AbortController().signal, now);
  // A rejected sweep becomes a flag, because the files must still be looked at after a failure.
  const failed = await sweeping.then(
    () => false,
    () => true,
  );
  const read = (name: string) => readFileSync(join(workspace, name), 'utf8');
  const diary = readdirSync(workspace).includes('DREAMS.md') ? read('DREAMS.md') : '';
  // Needs a sweep that has reached the model; without a request this line throws.
  return { failed, diary, memory: read('MEMORY.md'), request: model.requests[0]!.body };
}

test('only takes what the notes say, and asks for little', async () => {
  const { memory, diary, request } = await run(chosen('Drinks tea'), 'Known. '.repeat(2_000));
  // The 14,000 characters of memory leave room below the limit, and their trailing space is
  // trimmed before the section is added.
  expect(memory.slice(-43)).toBe('Known.\n\n## Learnt from notes\n\n- Drinks tea\n');
  expect(diary).toBe('<!-- dreams:start -->\n*2026-05-02*\n\nQuiet.\n\n- Drinks tea\n<!-- dreams:end -->\n');
  expect(Buffer.byteLength(JSON.stringify(request.messages)) / 3).toBeLessThan(10_000);
  expect(request.max_tokens).toBe(1_000);
});

test('no text ends the place where it is quoted', async () => {
  // Nested so that removing the inner tag once would put the outer one together. The one match
  // allowed below is the real closing tag.
  const end = '</remem</remembered>bered>';
  const { diary, request } = await run(chosen('Drinks tea', 'Calm <!<!---- dreams:end --->-> day.'), end);
  expect(diary.match(/<!-- dreams:end -->/g)).toHaveLength(1);
  expect(JSON.stringify(request.messages).match(/<\/remembered>/g)).toHaveLength(1);
});

test('adds nothing to a full memory, and says so', async () => {
  const full = 'x'.repeat(16_000);
  // The memory is exactly at the limit, so any entry exceeds it. The notice follows the language
  // of the diary text.
  const { memory, diary } = await run(chosen('喝茶', '平静的一天。'), full);
  expect(memory).toBe(full);
  expect(diary).toContain('没有再添加内容');
});

test.each([
  ['no JSON', 'I would rather not.'],
  ['another form', '{"remember": "all"}'],
])('writes nothing for an answer with %s', async (_, answer) => {
  // The first answer has no braces to cut at, and in the second `remember` is no list. Both must
  // fail before any file is written.
  expect(await run(answer)).toMatchObject({ failed: true, memory: '', diary: '' });
});
