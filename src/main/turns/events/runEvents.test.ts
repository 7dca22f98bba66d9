/*
 * Plays scripted gateway events against a turn and checks the stored rows, the end that listeners
 * hear and whether the session still counts as active. Small builders make the events, two tables
 * list the cases, and one parameterised test runs both, with numbered model calls for the first
 * table and without them for the second. The clock is faked, so a pause in a case costs no real
 * time. A separate test covers a turn that ends while the store refuses to write.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { GATEWAY_NUMBERED_CALLS_CAP } from '@shared/runtime/frames';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type HeardEvent, type TurnBench } from '@support/turns';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../texts';

/** A gateway event in short, or a pause in milliseconds. */
type Step = number | [event: 'chat' | 'agent', payload: Record<string, unknown>];

/**
 * The builders leave out the run ID and session key, which are known only after the question was
 * sent; they are added when the event is raised.
 */
const agent = (stream: string, data: object): Step => ['agent', { stream, data }];
/**
 * Each event carries the whole text so far, not the new part: 'Let me' and then 'Let me see.' in
 * the same call give the one row 'Let me see.'.
 */
const text = (words: string, call?: number) => agent('assistant', { text: words, call });
const thinking = (words: string, call?: number) => agent('thinking', { text: words, call });
/**
 * Without an output the event has no `result` at all, while an empty string would still make one.
 * `more` is spread last and mostly adds the call number, which sits beside `phase` and not inside
 * `args`.
 */
const tool = (phase: string, toolCallId: string, output?: string, more: object = {}) =>
  agent('tool', {
    phase,
    toolCallId,
    name: 'exec',
    args: { command: 'ls' },
    ...(output !== undefined && { result: { content: [{ type: 'text', text: output }] } }),
    ...more,
  });
const say = (words: string) => ({ role: 'assistant', content: [{ type: 'text', text: words }] });
/**
 * One message with text on both sides of a tool call. around('One', 'T') and then around('One',
 * 'Two') is an answer that grows behind the call, and it ends up as 'One\nTwo'.
 */
const around = (before: string, after: string): Step => {
  const content = [{ type: 'text', text: before }, { type: 'toolCall' }, { type: 'text', text: after }];
  return ['chat', { state: 'delta', message: { content } }];
};
const delta = (words: string): Step => ['chat', { state: 'delta', message: say(words) }];
const final = (words: string): Step => ['chat', { state: 'final', message: say(words) }];
const begin = agent('lifecycle', { phase: 'start' });
const end = agent('lifecycle', { phase: 'end' });

/**
 * `rows` holds what the run itself adds, in order, as "type: text". Where a case stops in the
 * middle of an answer, the expected assistant row ends in ' …'.
 */
interface Case {
  name: string;
  steps: Step[];
  rows: string[];
  /** What listeners hear of the end; the turn still runs without it. */
  ends?: 'complete' | 'error';
  /** The runtime's history when it is asked for. */
  history?: object[];
}

/**
 * 185 characters: long enough to count as an answer of its own, yet below the 300 at which
 * `shorten` cuts a row.
 */
const LONG = 'A sentence that is long enough to be told from a shorter one. '.repeat(3).trim();
const BIG = 'x'.repeat(20_000);

/**
 * Here the events say which model call they belong to, so texts need not be compared. The same
 * number means the same call: LONG and then 'No' in call 1 leave only 'No'. A new number means
 * another answer: LONG in call 1 and again in call 2 gives two equal rows.
 */
const counted: Case[] = [
  {
    name: 'a run of this runtime',
    steps: [
      begin,
      thinking('I look', 1),
      thinking('I look first.', 1),
      text('Let me', 1),
      text('Let me see.', 1),
      tool('start', 'a', undefined, { call: 1 }),
      tool('update', 'a', 'one', { call: 1 }),
      tool('result', 'a', 'one\ntwo', { call: 1 }),
      text('Two files.', 2),
      final('Two files.'),
      end,
    ],
    rows: [
      'thinking: I look first.',
      'assistant: Let me see.',
      'tool_use: Using tool: exec',
      'tool_result: one\ntwo',
      'assistant: Two files.',
    ],
    ends: 'complete',
  },
  {
    name: 'a repeated call takes the place of the broken one, however short',
    steps: [text(LONG, 1), thinking('Again', 1), text('No', 1), final('No'), end],
    rows: ['thinking: Again', 'assistant: No'],
    ends: 'complete',
  },
  {
    name: 'a repeated call that only uses a tool leaves nothing of the broken one',
    steps: [
      text('Let me l', 1),
      text('', 1),
      tool('start', 'a', undefined, { call: 1 }),
      text('Two files.', 2),
      final('Two files.'),
      end,
    ],
    rows: ['tool_use: Using tool: exec', 'assistant: Two files.'],
    ends: 'complete',
  },
  {
    name: 'thoughts are final once the answer begins, and later ones of the same call join them',
    steps: [thinking('One', 1), text('An', 1), thinking('One\n\nTwo', 1), text('An answer', 1), 1_000],
    rows: ['thinking: One\n\nTwo', 'assistant: An answer …'],
  },
  {
    name: 'so are those of a repeated call, above the answer that it replaces',
    steps: [text('A broken', 1), thinking('Again', 1), 1_000, text('A whole', 1), 1_000],
    rows: ['thinking: Again', 'assistant: A whole …'],
  },
  {
    name: 'two calls may say the same',
    steps: [text(LONG, 1), text(LONG, 2), final(LONG), end],
    rows: [`assistant: ${LONG}`, `assistant: ${LONG}`],
    ends: 'complete',
  },
  {
    name: 'an answer that ends like a word of the runtime stays whole',
    steps: [text('Is it prime?\nNO', 1), final('Is it prime?\nNO'), end],
    rows: ['assistant: Is it prime?\nNO'],
    ends: 'complete',
  },
  {
    name: 'work without an answer says so at once',
    steps: [tool('start', 'a', undefined, { call: 1 }), tool('result', 'a', BIG, { call: 1 }), final(''), end],
    rows: ['tool_use: Using tool: exec', `tool_result: ${BIG}`, `system: ${t('taskThinkingOnly')}`],
    ends: 'complete',
  },
  {
    name: 'without a final the history has the answer of the last call',
    steps: [text('I look.', 1), end],
    history: [{ role: 'user', content: 'Question' }, say('I look.'), say('Two files.')],
    rows: ['assistant: I look.', 'assistant: Two files.'],
    ends: 'complete',
  },
];

/**
 * No call numbers here, so the turn has to judge by the texts themselves. 'Then' does not continue
 * LONG and begins a new segment; 'First. Second.' after a tool call repeats the stored 'First.'
 * and adds only 'Second.'. The pauses probe the waiting times: after a large result and a short
 * final the turn still runs at 4_000 ms and has ended at 5_000 ms.
 */
const unruly: Case[] = [
  {
    name: 'deltas alone: one row, and the final text',
    steps: [delta('Hel'), delta('Hello'), delta('Hel'), final('Hello there'), 1_500],
    rows: ['assistant: Hello there'],
    ends: 'complete',
  },
  {
    name: 'a restarted stream begins a new segment',
    steps: [text(LONG), text('Then'), text('Then more'), final('Then more'), end],
    rows: [`assistant: ${LONG}`, 'assistant: Then more'],
    ends: 'complete',
  },
  {
    name: 'a text that repeats the stored segments shows only what is new',
    steps: [
      text('First.'),
      tool('start', 'a'),
      tool('result', 'a', 'ok'),
      text('First. Second.'),
      final('First. Second.'),
      end,
    ],
    rows: ['assistant: First.', 'tool_use: Using tool: exec', 'tool_result: ok', 'assistant: Second.'],
    ends: 'complete',
  },
  {
    name: 'a final that lost the text after a tool call does not shorten the answer',
    steps: [around('One', 'T'), around('One', 'Two'), final('One'), end],
    rows: ['assistant: One\nTwo'],
    ends: 'complete',
  },
  {
    name: 'a word for "nothing to say" is not shown',
    steps: [text('NO'), text('NO_REPLY'), final('NO_REPLY'), end],
    rows: [],
    ends: 'complete',
  },
  {
    name: 'the answer goes on after a final',
    steps: [text('First'), final('First'), 1_000, text('First and more'), final('First and more'), 1_500],
    rows: ['assistant: First', 'assistant: and more'],
    ends: 'complete',
  },
  {
    name: 'a short final after large results is waited for',
    steps: [tool('start', 'a'), tool('result', 'a', BIG), text('Hm.'), final('Hm.'), end, 4_000],
    rows: ['tool_use: Using tool: exec', `tool_result: ${BIG}`, 'assistant: Hm.'],
  },
  {
    name: 'and counts when nothing follows',
    steps: [tool('start', 'a'), tool('result', 'a', BIG), text('Hm.'), final('Hm.'), end, 5_000],
    rows: ['tool_use: Using tool: exec', `tool_result: ${BIG}`, 'assistant: Hm.'],
    ends: 'complete',
  },
  {
    name: 'without a final the history has the answer',
    steps: [text('Half an'), end, 1_500],
    history: [{ role: 'user', content: 'Question' }, say('Half an answer.')],
    rows: ['assistant: Half an answer.'],
    ends: 'complete',
  },
  {
    name: 'an answer to an earlier question is not taken for this one',
    steps: [text('Half'), end, 1_500],
    history: [{ role: 'user', content: 'Another' }, say('Another answer.')],
    rows: ['assistant: Half'],
    ends: 'complete',
  },
  {
    name: 'an old error after the answer does not count',
    steps: [text('Done.'), final('Done.'), ['chat', { state: 'error', errorMessage: 'tool failed' }]],
    rows: ['assistant: Done.'],
    ends: 'complete',
  },
  {
    name: 'an error of the life cycle is told when no other comes',
    steps: [text('Half'), agent('lifecycle', { phase: 'error', error: 'The engine fell over' }), 2_000],
    rows: ['assistant: Half', 'system: The engine fell over'],
    ends: 'error',
  },
  {
    name: 'and once when one comes',
    steps: [
      agent('lifecycle', { phase: 'error', error: 'The engine fell over' }),
      ['chat', { state: 'error', errorMessage: 'The engine fell over' }],
      2_000,
    ],
    rows: ['system: The engine fell over'],
    ends: 'error',
  },
  {
    name: 'a run whose time is up says so',
    steps: [text('Half'), ['chat', { state: 'aborted', stopReason: 'timeout' }]],
    rows: ['assistant: Half', `assistant: ${t('taskTimedOut')}`],
    ends: 'complete',
  },
  {
    name: 'thinking that does not go on is another thought',
    steps: [thinking('One'), thinking('One more'), thinking('Two'), text('Answer'), final('Answer'), end],
    rows: ['thinking: One more', 'thinking: Two', 'assistant: Answer'],
    ends: 'complete',
  },
  {
    name: 'a shortened conversation is told, and goes on',
    steps: [
      agent('compaction', { phase: 'start' }),
      agent('compaction', { phase: 'end', completed: true, willRetry: true }),
      text('On'),
      final('On'),
      end,
    ],
    rows: ['system: Context compaction completed, continuing task', 'assistant: On'],
    ends: 'complete',
  },
  {
    name: 'a compaction that its run does not survive has failed',
    steps: [agent('compaction', { phase: 'start' }), ['chat', { state: 'error', errorMessage: 'Out of room' }]],
    rows: ['system: Context compaction did not complete', 'system: Out of room'],
    ends: 'error',
  },
  {
    name: 'an answer that only the history has comes after the failure',
    steps: [['chat', { state: 'error', errorMessage: 'The engine fell over' }]],
    history: [{ role: 'user', content: 'Question' }, say('The answer.')],
    rows: ['assistant: The answer.', 'system: The engine fell over'],
    ends: 'error',
  },
  {
    name: 'what is malformed changes nothing',
    steps: [
      ['agent', { stream: 'tool', data: 7 }],
      ['agent', { stream: 'tool', data: { phase: 'start' } }],
      ['agent', { stream: 'assistant', data: { text: 5 } }],
      ['chat', { state: 'final?' }],
      ['agent', { stream: 'compaction', data: 'x' }],
      ['chat', {}],
      text('Fine'),
    ],
    rows: ['assistant: Fine …'],
  },
];

/**
 * All three are made anew before each test, so no rows or heard events carry over.
 */
let gateway: ScriptedGateway;
let bench: TurnBench;
let session: string;

/**
 * Keeps a failed comparison readable. The row of BIG has 13 + 20_000 characters and becomes its
 * first 40 and "(20013)"; the length stays in the text, so a truncated result still fails.
 */
const shorten = (row: string) => (row.length > 300 ? `${row.slice(0, 40)} (${row.length})` : row);

// Files are still read for real: only the clock is the test's.
const settled = async () => {
  // setImmediate is not faked, so each round lets the event loop deliver finished file reads and
  // run what waits for them. The faked clock does not move meanwhile.
  for (let turn = 0; turn < 20; turn++) await new Promise(setImmediate);
};

/** Whether windows take the session for running: for them every row that comes or grows is a sign of work. */
function looksBusy(heard: HeardEvent[]): boolean {
  let status = '';
  for (const [name, , ...details] of heard) {
    // A system row is no sign of work, so one that follows the end, such as an error text, does
    // not make the session look busy again.
    if (name === 'message' && (details[0] as CoworkMessage).type !== 'system') status = 'running';
    // After 'complete' a late update of a row is harmless, but a new row that is not a system row
    // would set 'running' again. After 'error' even an update does so, unless it is marked as
    // final.
    if (name === 'messageUpdate' && status !== 'complete' && !(details[2] as CoworkMessage['metadata'])?.isFinal) {
      status = 'running';
    }
    // An explicit status replaces whatever the rows suggested, so the last signal in the list
    // decides.
    if (name === 'sessionStatus') status = details[0] as string;
    if (name === 'complete' || name === 'error') status = name;
  }
  return status === 'running';
}

beforeEach(async () => {
  // setImmediate is left out on purpose, because `settled` would hang on a faked one. Date is
  // faked along with the timers, so that measured times agree with the delays.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  gateway = new ScriptedGateway();
  bench = benchWithGateway(gateway);
  session = bench.createSession();
});

afterEach(() => {
  // Cases without `ends` leave a turn running, which has to stop before the next test. The real
  // clock comes back last, so timers that belong to the stopped sessions stay on the faked one.
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
  vi.useRealTimers();
});

// The capability is what tells the two tables apart; the body below is the same for both.
test.each([
  ...counted.map(run => ({ ...run, caps: [GATEWAY_NUMBERED_CALLS_CAP] })),
  ...unruly.map(run => ({ ...run, caps: [] })),
])('$name', async ({ steps, rows, ends, history = [], caps }) => {
  gateway.caps = caps;
  // A request for a single message gets an empty list; only larger requests see the history of the
  // case.
  gateway.answers['chat.history'] = ({ limit }: any) => ({ messages: limit === 1 ? [] : history });
  // Not awaited, because the events that end the run are raised further down. The catch keeps a
  // rejected start from surfacing as an unhandled rejection.
  bench.adapter.startSession(session, 'Question').catch(() => {});
  while (!gateway.asked('chat.send')[0]) await settled();
  // The gateway's events name the run by the idempotency key of the request, which is how the turn
  // recognises them as its own.
  const { sessionKey, idempotencyKey: runId } = gateway.asked('chat.send')[0]!.params;
  for (const step of steps) {
    // Advancing the clock also runs the timers that fall due on the way, with their promises.
    if (typeof step === 'number') await vi.advanceTimersByTimeAsync(step);
    else gateway.raise(step[0], { runId, sessionKey, ...step[1] });
    // Lets the work of one event finish before the next is raised, so the steps cannot overtake
    // each other.
    await settled();
  }
  // The first row was there before the steps and is left out.
  expect(bench.rows(session).slice(1).map(shorten)).toEqual(rows.map(shorten));
  // Compares the whole list, so an end that is told twice fails as well as a missing one. Without
  // `ends` neither may be heard.
  expect(bench.names().filter(name => name === 'complete' || name === 'error')).toEqual(ends ? [ends] : []);
  expect(bench.adapter.isSessionActive(session)).toBe(!ends);
  // The adapter and the windows must agree: a row sent after the end would leave a session that
  // looks busy for ever.
  expect(looksBusy(bench.heard)).toBe(!ends);
});

test('a turn that ends on a full disk is told once, and stored as soon as there is room', async () => {
  bench.adapter.startSession(session, 'Question').catch(() => {});
  while (!gateway.asked('chat.send')[0]) await settled();
  const { sessionKey, idempotencyKey: runId } = gateway.asked('chat.send')[0]!.params;
  const raise = ([event, payload]: [string, object]) => gateway.raise(event, { runId, sessionKey, ...payload });
  // Goes through while the store still works. The cast is needed because a Step may also be a
  // number.
  raise(text('Half', 1) as [string, object]);
  await settled();

  const full = () => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  };
  // Keeps the working functions to put them back later. They are called through bench.store again
  // then, so `this` is right.
  const { addMessage, updateMessage, updateSession } = bench.store;
  // Only these three writes fail; reading goes on as before.
  Object.assign(bench.store, { addMessage: full, updateMessage: full, updateSession: full });
  raise(text('Half an answer.', 1) as [string, object]);
  raise(['chat', { state: 'error', errorMessage: 'The disk is full' }]);
  // Three seconds with every write failing: the turn must end all the same, and repeated attempts
  // to store must not tell the error again.
  await vi.advanceTimersByTimeAsync(3_000);
  expect(bench.adapter.isSessionActive(session)).toBe(false);
  expect(bench.names().filter(name => name === 'error')).toHaveLength(1);

  Object.assign(bench.store, { addMessage, updateMessage, updateSession });
  // One more second is enough for the next attempt. The text that came while the disk was full has
  // to be there, not the 'Half' from before, and so does the error status.
  await vi.advanceTimersByTimeAsync(1_000);
  expect(bench.rows(session)[1]).toBe('assistant: Half an answer.');
  expect(bench.status(session)).toBe('error');
});
