/*
 * Checks the continuity capsule from extraction to delivery. The first tests build capsules from
 * handmade messages and look at what was found, merged and cut. The last one runs the whole
 * context against a store and a Git folder on disk, where the order of refreshing, building and
 * delivering decides which bridge comes out.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { CoworkStore } from '@main/cowork/store/coworkStore';
import { ContinuityCapsuleSource } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { createTestDatabase } from '@support/database';
import { HostileRepository } from '@support/hostileRepository';
import { expect, onTestFinished, test } from 'vitest';
import { buildCoworkContinuityCapsule } from './capsule/capsule';
import { formatCoworkContinuityCapsuleBridge, formatCoworkMiniContinuityCapsuleBridge } from './capsule/capsuleBridge';
import { createContinuityContext } from './continuityContext';

/**
 * The rows share an id and a timestamp, which the builder doesn't read. It goes by their order in
 * the array.
 */
const row = (type: CoworkMessage['type'], content: string, metadata?: CoworkMessage['metadata']): CoworkMessage => ({
  id: 'm',
  type,
  content,
  timestamp: 1,
  metadata,
});
/**
 * A fixed time keeps the result from depending on the clock.
 */
const build = (messages: CoworkMessage[], previous?: ReturnType<typeof buildCoworkContinuityCapsule>) =>
  buildCoworkContinuityCapsule({ sessionId: 's', messages, previous, source: ContinuityCapsuleSource.PostRun, now: 5 });

test('finds the state of the work in what was said and done', () => {
  // The rows carry one trap each: a double space to collapse, a link to reduce to its label, a
  // bare prompt to go on that must not become a request, and a question that must appear as
  // objective, request and open question.
  const capsule = build([
    row('user', 'Rename the  parser. Must keep the API.', { skillIds: ['x'], kitIds: ['k'] }),
    row('tool_result', '$ npm test\nError: two tests broke'),
    row(
      'assistant',
      'The parser was fixed in src/parser/main.ts, see [notes](http://a.b/c)!\nNext I look at the docs.',
    ),
    row('user', '继续'),
    row('user', '够了吗？'),
  ]);
  expect(capsule).toMatchObject({
    revision: 1,
    currentObjective: '够了吗？',
    recentUserRequests: ['Rename the parser. Must keep the API.', '够了吗？'],
    userConstraints: ['Must keep the API'],
    completedFacts: ['The parser was fixed in src/parser/main.ts, see notes'],
    touchedFiles: [{ path: 'src/parser/main.ts' }],
    verification: ['npm test'],
    recentFailures: [{ command: 'npm test', summary: 'Error: two tests broke' }],
    activeCapabilities: [
      { kind: 'skill', id: 'x' },
      { kind: 'kit', id: 'k' },
    ],
    openQuestions: ['够了吗？'],
  });
  // Looks for one entry only, because the Chinese prompt to go on is a next-step keyword too and
  // lands in the same list.
  expect(capsule.nextSteps).toContain('Next I look at the docs');
  // The same word is tried with and without a previous capsule. With one, the old objective stays.
  // Without one, the prompt is all there is and becomes the objective.
  expect(build([row('user', 'continue')], capsule)).toMatchObject({ revision: 2, currentObjective: '够了吗？' });
  expect(build([row('user', 'continue')]).currentObjective).toBe('continue');
});

test('keeps the latest requests in the order of time, each once', () => {
  // The second run repeats 'a' as 'A', so the entry must move behind 'b' and take the newer
  // spelling.
  const first = build(['a', 'b'].map(text => row('user', text)));
  expect(
    build(
      ['A', 'c'].map(text => row('user', text)),
      first,
    ).recentUserRequests,
  ).toEqual(['b', 'A', 'c']);
});

test('takes a path that stands free, and not the full stop behind it', () => {
  // The last two names must be missing from the result: docs/f.md is followed directly by a full
  // stop, which the pattern doesn't accept as an end, and g.md has no directory.
  const paths = build([row('assistant', 'docs/a.md, (./b/c.ts) `C:\\d\\e.x` docs/f.md. g.md')]).touchedFiles;
  expect(paths.map(file => file.path)).toEqual(['docs/a.md', './b/c.ts', 'C:\\d\\e.x']);
});

test('cuts the bridges at their limits and leaves an empty brief one out', () => {
  const empty = build([]);
  expect(formatCoworkMiniContinuityCapsuleBridge(empty)).toBe('');
  // The two lines are the opening, which the full bridge has even when nothing is known.
  expect(formatCoworkContinuityCapsuleBridge(empty).split('\n')).toHaveLength(2);
  // Each list takes 12 × 223 = 2,676 characters with dashes and line breaks, so the two together
  // are well over the limit of 4,000.
  const long = {
    ...empty,
    decisions: Array.from({ length: 12 }, () => 'd'.repeat(220)),
    recentActions: Array(12).fill('a'.repeat(220)),
  };
  expect(formatCoworkContinuityCapsuleBridge(long)).toHaveLength(4_000);
});

test('tells of a compaction in full until that has arrived, then briefly', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'workspace-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true }));
  const repository = new HostileRepository(folder);
  // Never added to Git, so the status must list it with question marks.
  fs.writeFileSync(path.join(folder, 'new.txt'), '');

  const store = new CoworkStore(createTestDatabase());
  const { id } = store.createSession('Talk', folder);
  // Gives the capsule an objective. Without any content the brief bridge would be empty, and the
  // later check for its opening would fail.
  store.addMessage(id, { type: 'user', content: 'Sort the photos' });
  const context = createContinuityContext(store);
  const bridges = async () => [
    context.buildContinuityCapsuleBridge(id),
    await context.buildWorkspaceRehydrationBridge(id),
  ];
  // Reduces each bridge to the start of its first line, and an absent bridge to ''.
  const openings = async () => (await bridges()).map(({ text }) => text.split(' context')[0]?.split('\n')[0]);

  context.refreshContinuityCapsule(id, 'pre_compaction');
  // A refresh ahead of a compaction records the state but announces nothing yet.
  expect(await openings()).toEqual(['', '']);
  context.refreshContinuityCapsule(id, 'post_compaction', { compactedAt: 7 });
  expect(await openings()).toEqual(['[Kelvra Vorlo Code continuity', '[Kelvra Vorlo Code workspace state after']);
  // Built a second time without a delivery in between, and both are still given in full. Building
  // alone doesn't use a bridge up.
  const told = await bridges();
  // The s flag lets the dot cross line breaks, so other status lines may stand before the new
  // file.
  expect(told[1]!.text).toMatch(/Git status:\n-.* \?\? new\.txt\nGit diff stat:\n- a\.txt/s);
  expect(repository.started).toEqual([]);
  // Reporting the delivery is what ends the full account. From then on the capsule bridge is brief
  // and the workspace bridge is empty.
  for (const bridge of told) bridge.delivered();
  expect(await openings()).toEqual(['[Kelvra Vorlo Code brief continuity', '']);
  // A later compaction time counts as a new compaction, so the full text is due again although the
  // earlier one was delivered.
  context.refreshContinuityCapsule(id, 'post_compaction', { compactedAt: 8 });
  expect((await openings())[0]).toBe('[Kelvra Vorlo Code continuity');
});
