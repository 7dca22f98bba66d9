/*
 * Checks the choice of status text and the test for waiting on helpers against short, hand-built
 * message lists. The lists contain only what the search for an open call reads: types, tool ids,
 * names and the streaming flag.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { i18nService } from '@window/services/i18n';
import { beforeAll, expect, test } from 'vitest';
import { getStreamingActivityStatusText, isWaitingForHelpers } from './statusText';

// The expected texts are literal English, so the language has to be fixed first.
beforeAll(() => i18nService.setLanguage('en', { persist: false }));

const message = (type: CoworkMessage['type'], metadata: CoworkMessage['metadata'] = {}): CoworkMessage => ({
  id: '',
  type,
  content: '',
  timestamp: 0,
  metadata,
});
/**
 * The name is derived from the id, "a" giving "tool-a", so the expected text shows which call was
 * picked.
 */
const call = (toolUseId?: string, toolName = `tool-${toolUseId}`) => message('tool_use', { toolUseId, toolName });
/**
 * With isStreaming set the output is partial and the call still counts as open.
 */
const result = (toolUseId: string, isStreaming = false) => message('tool_result', { toolUseId, isStreaming });

// The search runs from the end: with calls a and b and a result for b, b is passed over and a is
// named. A call without an id cannot be matched to a result, so it stays open whatever follows.
test.each([
  ['the later of two calls', [call('a'), call('b')], 'Running tool-b...'],
  ['a call while another is answered', [call('a'), call('b'), result('b')], 'Running tool-a...'],
  ['a call whose output grows', [call('a'), result('a', true)], 'Running tool-a...'],
  ['a call without an id', [call(undefined, 'exec'), result('x')], 'Running exec...'],
  ['no call whose name is none', [message('tool_use', { toolName: 7 as never })], 'Working…'],
  ['no call at all', [call('a'), result('a')], 'Working…'],
  ['no call that was stopped earlier', [call('a'), message('user')], 'Working…'],
])('names %s', (_, messages, expected) => expect(getStreamingActivityStatusText(messages)).toBe(expected));

test('tells maintenance and long waits', () => {
  // Maintenance wins although call a is still open.
  expect(getStreamingActivityStatusText([call('a')], true)).toBe('Tidying up the context…');
  expect(getStreamingActivityStatusText([], false, true)).toBe('Still waiting for the model…');
});

// An open call decides alone, so "exec" gives false despite the silence. Silence counts only once
// the call has its result, as the two spawn cases show.
test.each([
  ['it asks for their reports', [call('a', 'sessions_yield')], false, true],
  ['it has fallen silent', [call('a', 'sessions_spawn'), result('a')], true, true],
  ['it still writes', [call('a', 'sessions_spawn'), result('a')], false, false],
  ['it does something itself', [call('a', 'exec')], true, false],
])('while helpers work and %s, the agent waits: %#', (_, messages, isQuiet, isWaiting) => {
  expect(isWaitingForHelpers(messages, isQuiet)).toBe(isWaiting);
});
