/*
 * Checks forking through the CoworkStore that callers use, with a new database and source session
 * for each test. The tests follow a fork from the chosen end of the conversation through the
 * copied messages, their cleaned metadata and the capsule to the hidden summary that it starts
 * from. They also make sure that a refused or failed fork leaves only the source session behind.
 * Message times are set by hand where the order or the fork point depends on them.
 */
import type { CoworkContinuityCapsule, CoworkMessageMetadata } from '@shared/cowork/records';
import { createTestDatabase } from '@support/database';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { CoworkStore } from '../coworkStore';

let store: CoworkStore;
let db: ReturnType<typeof createTestDatabase>;
let source: string;

beforeEach(() => {
  db = createTestDatabase();
  store = new CoworkStore(db);
  // These values reappear in the expected fork below, so a setting that forkSession failed to copy
  // would show up as a mismatch.
  source = store.createSession('Talk', '/code', 'Be brief', 'local', ['pdf'], 'writer', 'a/b', false).id;
});

type Type = Parameters<CoworkStore['addMessage']>[1]['type'];
/**
 * Adds to the source session. The time is given where a test compares it, and otherwise left to
 * the store.
 */
const add = (type: Type, content: string, metadata?: CoworkMessageMetadata, time?: number) =>
  store.addMessage(source, { type, content, metadata }, time);
const contents = (id: string) => store.getSessionMessages(id).map(message => message.content);

/**
 * Revision 4, time 9 and source 'post_run' have to change in a fork, while the compaction time 8
 * and the lists have to survive.
 */
const capsule: CoworkContinuityCapsule = {
  version: 1,
  sessionId: '',
  revision: 4,
  updatedAt: 9,
  lastSource: 'post_run',
  lastCompactedAt: 8,
  currentObjective: 'ship it',
  userConstraints: [],
  decisions: [],
  completedFacts: ['built'],
  recentActions: [],
  touchedFiles: [],
  keySymbols: [],
  verification: [],
  nextSteps: [],
  recentFailures: [],
  activeCapabilities: [],
  openQuestions: [],
};

test('copies a conversation up to a message, and lives on without its source', () => {
  // Even positions are the user's, and the times run from 100 to 104. The fork point at position 2
  // is therefore 'three', at 102.
  const messages = ['one', 'two', 'three', 'four', 'five'].map((text, index) =>
    add(index % 2 ? 'assistant' : 'user', text, undefined, 100 + index),
  );
  store.upsertContinuityCapsule(source, { ...capsule, sessionId: source });

  // The blanks around the id have to be trimmed, and the chosen message itself belongs to the
  // copy.
  const fork = store.forkSession({ sourceSessionId: source, forkedFromMessageId: ` ${messages[2]!.id} ` });
  expect(fork).toMatchObject({
    title: 'Talk (fork)',
    status: 'idle',
    claudeSessionId: null,
    cwd: '/code',
    systemPrompt: 'Be brief',
    activeSkillIds: ['pdf'],
    agentId: 'writer',
    modelOverride: 'a/b',
    codingOptimized: false,
    forkMode: 'conversation',
    parentSessionId: source,
    forkedFromMessageId: messages[2]!.id,
    createdAt: fork.forkedAt,
    updatedAt: fork.forkedAt,
  });
  expect(fork.messages.map(({ content, timestamp }) => [content, timestamp])).toEqual([
    ['one', 100],
    ['two', 101],
    ['three', 102],
  ]);
  store.addMessage(fork.id, { type: 'user', content: 'another way' });
  // The fork has rows of its own for its messages and its capsule, so both must outlast the
  // source.
  store.deleteSession(source);

  expect(contents(fork.id)).toEqual(['one', 'two', 'three', 'another way']);
  expect(store.getContinuityCapsule(source)).toBeNull();
  expect(store.getContinuityCapsule(fork.id)).toEqual({
    ...capsule,
    sessionId: fork.id,
    revision: 1,
    updatedAt: fork.forkedAt,
    lastSource: 'fork',
  });
});

// The requests are functions because this table is built before beforeEach has set the source.
test.each([
  ['an unknown session', () => ({ sourceSessionId: 'nowhere' }), 'Session nowhere not found'],
  [
    'an unknown message',
    () => ({ sourceSessionId: source, forkedFromMessageId: 'm' }),
    /^Message m not found in session /,
  ],
  [
    'a running session',
    () => {
      store.updateSession(source, { status: 'running' });
      return { sourceSessionId: source };
    },
    'Cannot fork a running session.',
  ],
])('refuses %s and creates nothing', (_, request, message) => {
  add('user', 'one');
  expect(() => store.forkSession(request())).toThrow(message);
  // Only the source is counted, so the refusal came without a new session row.
  expect(store.countSessions()).toBe(1);
});

test('leaves no half a fork when the copy fails', () => {
  add('user', 'one');
  add('user', 'two');
  // The trigger lets the first copy through and stops the second, when the row of the fork's
  // session has already been inserted. Both messages are in the source before it exists, so it
  // hits only the copying.
  db.exec(`CREATE TEMP TRIGGER refuse BEFORE INSERT ON cowork_messages WHEN NEW.content = 'two'
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  expect(() => store.forkSession({ sourceSessionId: source })).toThrow('database or disk is full');
  expect(store.countSessions()).toBe(1);
});

describe('the copied messages', () => {
  test('lose what ties them to their run and point to the copies', () => {
    const answer = add('assistant', 'answer', { isStreaming: false, model: 'm', runId: 'r' });
    // The first snippet quotes a message that is copied too, so its ids must change. The second
    // quotes a file and must stay as it is.
    add('user', 'about that', {
      selectedTextSnippets: [
        {
          id: 's',
          text: 'a',
          sourceType: 'assistant',
          sourceMessageType: 'assistant',
          sourceMessageId: answer.id,
          sourceId: answer.id,
          createdAt: 1,
        },
        { id: 't', text: 'b', sourceType: 'artifact_text', sourceId: 'file', createdAt: 1 },
      ],
    });
    add('tool_use', 'ls', { toolUseId: 'u', runId: 'r' });
    add('tool_use', 'pwd', { toolUseId: 'v' });
    // The results arrive in the reverse order of their calls, so matching them by position would
    // give wrong pairs.
    for (const toolUseId of ['v', 'u']) add('tool_result', 'done', { toolUseId });
    const { messages } = store.forkSession({ sourceSessionId: source });
    expect(messages[0]?.metadata).toEqual({ model: 'm' });
    // Each result still belongs to its own call.
    const [u, v] = [messages[2], messages[3]].map(message => message?.metadata?.toolUseId);
    expect([u, v]).not.toContain('u');
    // The order is call u, call v, result v, result u. The exact comparison also shows that the
    // runId of the first call is gone.
    expect(messages.slice(2).map(({ metadata }) => metadata)).toEqual([u, v, v, u].map(toolUseId => ({ toolUseId })));
    const copy = messages[0]!.id;
    expect(copy).not.toBe(answer.id);
    expect(messages[1]?.metadata?.selectedTextSnippets).toMatchObject([
      { sourceMessageId: copy, sourceId: copy },
      { sourceId: 'file' },
    ]);
  });

  test('leave out an unfinished answer, unless it is the chosen end', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    add('user', 'go');
    const unfinished = add('assistant', 'half', { isStreaming: true });
    add('user', 'next');
    // Without a fork point the half answer is dropped, but the message after it is still copied.
    expect(store.forkSession({ sourceSessionId: source }).messages.map(message => message.content)).toEqual([
      'go',
      'next',
    ]);
    // As the chosen end it is kept, and its streaming flag is replaced by isFinal.
    const fork = store.forkSession({ sourceSessionId: source, forkedFromMessageId: unfinished.id });
    expect(fork.messages[1]).toMatchObject({ content: 'half', metadata: { isFinal: true } });
  });
});

describe('the summary that a fork starts from', () => {
  const summary = (content: string, checkpointCreatedAt?: number) => ({
    content,
    metadata: { kind: 'fork_compaction_summary', checkpointCreatedAt },
  });
  const hidden = (id: string) =>
    store
      .getSessionMessages(id)
      .filter(message => message.metadata?.hidden)
      .map(message => message.content);

  test('stays behind later messages and reaches a fork of the fork once', () => {
    add('user', 'one');
    // The blank summary is passed over, the second is used without its outer blanks, and the third
    // is never reached.
    const contextMessages = [summary('  '), summary(' what was said '), summary('unused')];
    const fork = store.forkSession({ sourceSessionId: source, contextMessages });
    store.addMessage(fork.id, { type: 'user', content: 'two' });
    // The summary was inserted before 'two' and still comes last, because it has no sequence.
    expect(contents(fork.id)).toEqual(['one', 'two', 'what was said']);
    // No summary is given here, so it is found among the messages of the first fork. The ordinary
    // copy leaves that row out, which is why it appears once and not twice.
    const second = store.forkSession({ sourceSessionId: fork.id });
    expect(contents(second.id)).toEqual(['one', 'two', 'what was said']);
    expect(hidden(second.id)).toEqual(['what was said']);
  });

  test('is refused when it tells of more than the fork has seen', () => {
    const end = add('user', 'one', undefined, 100);
    const forkAt = (time: number) =>
      store.forkSession({
        sourceSessionId: source,
        forkedFromMessageId: end.id,
        contextMessages: [summary('told', time)],
      }).id;
    // A summary made at 101 may tell of messages after the end at 100, so it is refused, and the
    // source has no other to offer. One made at exactly 100 is accepted.
    expect([hidden(forkAt(101)), hidden(forkAt(100))]).toEqual([[], ['told']]);
  });
});

test('reads capsules of other versions leniently', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Leaves out completedFacts, so reading has to supply the empty list.
  const { completedFacts, ...older } = capsule;
  store.upsertContinuityCapsule(source, { ...older, version: 2 } as unknown as CoworkContinuityCapsule);
  expect(store.getContinuityCapsule(source)).toMatchObject({ version: 1, completedFacts: [], revision: 4 });
  // Cut-off JSON has to give null with a warning instead of an error.
  db.exec("UPDATE cowork_session_capsules SET capsule_json = '{'");
  expect(store.getContinuityCapsule(source)).toBeNull();
});
