/*
 * Checks the readers of chat history on small hand-made messages, without a runtime. The shared
 * history feeds the tests of the current turn, and the others build their own input, often as a
 * table whose expected values stand beside it. Most of the readers only look at what they are
 * given; the media status one also keeps its counts in the maps of a turn.
 */
import { expect, test } from 'vitest';
import { historyTailLooksLikeContextMaintenance, isContextMaintenanceToolEvent } from './contextMaintenance';
import {
  extractCurrentTurnAssistantText,
  extractLastAssistantSegmentInTurn,
  extractSentFilePathsFromHistory,
  inspectCurrentTurnToolWork,
} from './currentTurn';
import { resolveMediaStatusToolDetails } from './mediaStatus';
import { extractTextBlocksAndSignals, isDroppedBoundaryTextBlockSubset } from './textBlocks';
import { extractToolText } from './toolText';

const call = (name: string, args: object) => ({ type: 'toolCall', name, arguments: args });
const flush = 'Pre-compaction memory flush. Store durable memories only in memory/x.md. Reply with NO_REPLY.';

/**
 * 'earlier' comes before the last user message and so belongs to another turn. The two paths
 * differ only in blanks and must count as one file. NO_REPLY must vanish both as a last line and
 * as a whole message.
 */
const history = [
  { role: 'assistant', content: 'earlier' },
  { role: 'user', content: 'go' },
  {
    role: 'assistant',
    content: [
      { type: 'text', text: 'one' },
      call('message', { filePath: ' /a ' }),
      call('message', { filePath: '/a' }),
    ],
  },
  { role: 'toolResult', content: [{ type: 'text', text: '12345' }] },
  { role: 'assistant', content: 'two\nNO_REPLY' },
  { role: 'assistant', content: 'NO_REPLY' },
];

test('reads the current turn only', () => {
  expect(extractCurrentTurnAssistantText(history)).toBe('one\n\ntwo');
  expect(extractLastAssistantSegmentInTurn(history)).toBe('two');
  expect(extractSentFilePathsFromHistory(history)).toEqual(['/a']);
  expect(inspectCurrentTurnToolWork(history)).toEqual({ hasToolWork: true, toolResultChars: 5 });
  // Without a user message there is no start to look for, so all that is there counts as the turn.
  expect(extractCurrentTurnAssistantText(history.slice(0, 1))).toBe('earlier');
});

// The prompt decides here, not the path: a flush may write to an undated file, while a dated one
// proves nothing after an ordinary request.
test.each([
  [flush, 'memory/2025-01-31.md', true],
  [flush, 'memory/today.md', true],
  ['Write my diary', 'memory/2025-01-31.md', false],
])('a tail after %j is context maintenance', (text, path, expected) => {
  const tail = [
    { role: 'user', content: text },
    { role: 'assistant', content: [call('write', { path })] },
    { role: 'toolResult', content: 'ok' },
    { role: 'assistant', content: 'NO_REPLY' },
  ];
  expect(historyTailLooksLikeContextMaintenance(tail)).toBe(expected);
});

test('knows the memory file of a day by its name', () => {
  const tools = [
    { name: ' Write', args: { path: 'notes/memory/2025-01-31.md' } },
    { name: 'read', args: { path: 'memory/today.md' } },
    { name: 'edit', args: { path: 'memory/2025-01-31.md' } },
  ];
  // Blanks and capitals in the tool name do not matter, nor does a folder in front. A dated path
  // is not enough, as the edit shows.
  expect(tools.map(isContextMaintenanceToolEvent)).toEqual([true, false, false]);
});

test('tells text blocks from others, and a final without its first or last ones', () => {
  expect(extractTextBlocksAndSignals({ content: [{ type: 'text', text: ' hi ' }, { type: 'image' }] })).toEqual({
    textBlocks: ['hi'],
    thinkingText: '',
    sawNonTextContentBlocks: true,
  });
  // In order: first block gone, last block gone, a gap in the middle, nothing left, nothing
  // dropped. Only the first two are losses at an edge.
  const finals = [['B', 'C'], ['A', 'B'], ['A', 'C'], [], ['A', 'B', 'C']];
  expect(finals.map(final => isDroppedBoundaryTextBlockSubset(['A', 'B', 'C'], final))).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

test.each([
  [{ text: '', stdout: 'ok', stderr: '' }, 'ok'],
  [{ content: [{ type: 'text', text: 'a' }, 'b', { content: 'c' }] }, 'a\nb\nc'],
  [[' a ', { output: 'b' }, null], 'a\nb'],
  [5, '5'],
  [[], '[]'],
  [null, ''],
  [{ x: 1 }, '{\n  "x": 1\n}'],
])('the output %j reads %j', (payload, text) => {
  expect(extractToolText(payload)).toBe(text);
});

test('counts the polls of a media task over all calls that ask for it', () => {
  const turn = {
    mediaStatusPollCountByToolCallId: new Map(),
    mediaStatusPollCountByTaskId: new Map(),
    mediaStatusPollBaseByToolCallId: new Map(),
  };
  const poll = (toolCallId: string, pollCount: number) =>
    resolveMediaStatusToolDetails(
      turn,
      toolCallId,
      'crubelai_image_generate',
      { action: 'status', taskId: 't' },
      { details: { pollCount } },
      'update',
      'Task ID: up\nStatus: queued',
    );
  // Each call reports 1, 2, 3. Call b starts when the task stands at 3, so its base is 3 and it
  // shows 4, 5, 6. A count of 1 is not shown, hence the undefined.
  const shown = ['a', 'a', 'a', 'b', 'b', 'b'].map((id, index) => poll(id, (index % 3) + 1)?.pollCount);
  expect(shown).toEqual([undefined, 2, 3, 4, 5, 6]);
  // Repeating a report adds nothing: 3 + 3 is still 6. Status and upstream id come from the text,
  // since the details lack them.
  expect(poll('b', 3)).toEqual({
    taskId: 't',
    upstreamTaskId: 'up',
    status: 'queued',
    pollCount: 6,
    isMediaStatusPolling: true,
    mediaType: 'image',
  });
});
