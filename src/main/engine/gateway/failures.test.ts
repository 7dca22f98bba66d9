/*
 * Checks which gateway output counts as a refused configuration, a used-up heap or a taken port,
 * and when the heap limit is added.
 */
import { expect, test } from 'vitest';
import {
  buildOpenClawGatewayExecArgv,
  isGatewayPortTaken,
  isOpenClawConfigStartupFailure,
  isOpenClawGatewayHeapOutOfMemory,
} from './failures';

// At most 240 characters may lie between the error and the file name, hence the pair with 240 and
// 241 dots. `invalid configuration` is no match because a colon or white space must follow
// `config`.
test.each([
  ['Invalid config: gateway.mode', true],
  ['config validation failed: Unexpected token', true],
  ['JSON5 parse failed: x', true],
  ['Failed to parse /home/me/openclaw.json as JSON5', true],
  ['reading openclaw.json\n  at line 3\nSyntaxError', true],
  [`SyntaxError${'.'.repeat(240)}openclaw.json`, true],
  [`SyntaxError${'.'.repeat(241)}openclaw.json`, false],
  ['invalid configuration of a tool', false],
  ['configuration not taken', false],
  ['', false],
])('%j is a refused configuration: %s', (text, expected) => {
  expect(isOpenClawConfigStartupFailure(text)).toBe(expected);
});

test.each([
  ['FATAL ERROR: Ineffective mark-compacts near heap limit Allocation failed', true],
  ['FATAL ERROR: javascript heap out of memory', true],
  ['out of disk space', false],
])('%j is a used-up heap: %s', (text, expected) => expect(isOpenClawGatewayHeapOutOfMemory(text)).toBe(expected));

// The message must start a line of stderr, though not the first one. In the second case it follows
// other text and concerns another port, so it doesn't count.
test.each([
  ['[stderr] a warning\n[stderr] listen EADDRINUSE: address already in use 127.0.0.1:18789', true],
  ['[stderr] 10:00 [gateway] port 18791 is not available: listen EADDRINUSE: address already in use', false],
])('%j is a port that somebody else has taken: %s', (text, expected) =>
  expect(isGatewayPortTaken(text)).toBe(expected),
);

// The percentage option is a different one: after `size` comes a hyphen instead of an equals sign,
// a space or the end. It therefore doesn't suppress the default limit.
test.each([
  [undefined, ['--max-old-space-size=4096']],
  ['--inspect', ['--max-old-space-size=4096']],
  ['--max-old-space-size-percentage=50', ['--max-old-space-size=4096']],
  ['--inspect --max-old-space-size=8192', []],
  ['--max-old-space-size 8192', []],
])('with %j the gateway gets %j', (options, expected) =>
  expect(buildOpenClawGatewayExecArgv(options)).toEqual(expected),
);
