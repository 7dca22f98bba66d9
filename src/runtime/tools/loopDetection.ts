import { isDeepStrictEqual } from 'node:util';
import { DEFAULT_LOOP_DETECTION, type ToolsConfig } from '@shared/runtime';
import { failure } from './results';
import type { ToolResult } from './types';

export interface LoopGuard {
  /** Returns a refusal if the call has already brought the same result too often. */
  refuse(name: string, input: unknown): ToolResult | undefined;
  /** Returns the result, with a warning from the third repetition on. */
  note(name: string, input: unknown, result: ToolResult): ToolResult;
}

/** Detects when a run repeats the same call with the same result. */
export function createLoopGuard(settings: ToolsConfig['loopDetection'] = {}): LoopGuard {
  const { enabled, warnAt, refuseAt } = { ...DEFAULT_LOOP_DETECTION, ...settings };
  let last: { call: string; result?: ToolResult; times: number } = { call: '', times: 0 };
  const callOf = (name: string, input: unknown) => `${name} ${JSON.stringify(input)}`;

  return {
    refuse(name, input) {
      if (!enabled || last.call !== callOf(name, input) || last.times < refuseAt - 1) return undefined;
      return failure(
        `Not run: this very call has given the same result ${last.times} times in a row. Do something else.`,
      );
    },
    note(name, input, result) {
      const call = callOf(name, input);
      const again = last.call === call && isSame(last.result, result);
      last = { call, result, times: again ? last.times + 1 : 1 };
      if (!enabled || last.times < warnAt) return result;
      const text = `[The same call has given the same result ${last.times} times in a row.]`;
      return { ...result, content: [...result.content, { type: 'text', text }] };
    },
  };
}

const isSame = (a: ToolResult | undefined, b: ToolResult) =>
  a !== undefined && a.isError === b.isError && isDeepStrictEqual(a.content, b.content);
