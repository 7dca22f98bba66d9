import { FailoverReason, OpenClawApi } from '@shared/runtime';
import { log } from '../log';
import type { Model } from './catalog';
import type { ModelFailure } from './failure';

/** Optional fields of a request. Not every endpoint supports them. */
export interface Extras {
  /** Requests reasoning. */
  reasoning: boolean;
  /** Limits the thinking tokens. Newer models decide on their own. */
  thinkingBudget: boolean;
  /** Whether to send earlier thoughts back: those that exist, one in every answer, or none. */
  thoughts: 'own' | 'always' | 'never';
  cacheMarks: boolean;
  streamOptions: boolean;
  outputLimit: boolean;
  /** Limits the output to what every provider allows. */
  smallOutput: boolean;
}

const ALL: Extras = {
  reasoning: true,
  thinkingBudget: true,
  thoughts: 'own',
  cacheMarks: true,
  streamOptions: true,
  outputLimit: true,
  smallOutput: false,
};

export const SMALL_OUTPUT_TOKENS = 8_192;
const OUTPUT_LIMIT = /max_?(completion|output)?_?tokens/i;

/** By model reference. Kept until the gateway ends. */
const changed = new Map<string, Partial<Extras>>();

export const extrasOf = (model: Model): Extras => ({ ...ALL, ...changed.get(model.ref) });

/** Changes that a refusal calls for. The first one not yet tried is applied. */
const REMEDIES: [RegExp, Partial<Extras>][] = [
  [
    /(missing|must be passed|required).*reasoning_content|reasoning_content.*(missing|must be passed|required)/is,
    { thoughts: 'always' },
  ],
  // After a sign-in with another account, the provider can't decrypt the thoughts of the earlier one.
  [/reasoning_content|signature|encrypted.content/i, { thoughts: 'never' }],
  [/thinking\.type\.adaptive|budget_tokens/i, { thinkingBudget: false }],
  [/reasoning|thinking|effort/i, { reasoning: false }],
  [/cache_control/i, { cacheMarks: false }],
  [/stream_options|include_usage/i, { streamOptions: false }],
  [OUTPUT_LIMIT, { outputLimit: false }],
];

/** Changes the optional fields after a refusal. Returns whether it is worth trying again. */
export function adaptTo(model: Model, { reason, detail: { raw } }: ModelFailure): boolean {
  if (!raw) return false;
  const tried = changed.get(model.ref) ?? {};
  const remedy = smallerOutput(model, raw, tried) ?? (reason === FailoverReason.BadRequest && untried(raw, tried));
  if (!remedy) return false;
  changed.set(model.ref, { ...tried, ...remedy });
  log('model', `${model.ref} refuses the request: asking again with ${JSON.stringify(remedy)}`);
  return true;
}

/** A limit that is too high can be refused as a lack of credit or of space, so this comes before the reason. */
function smallerOutput({ entry }: Model, raw: string, tried: Partial<Extras>): Partial<Extras> | undefined {
  const canShrink = (entry.maxTokens ?? 0) > SMALL_OUTPUT_TOKENS && !tried.smallOutput && tried.outputLimit !== false;
  return canShrink && OUTPUT_LIMIT.test(raw) ? { smallOutput: true } : undefined;
}

const untried = (raw: string, tried: Partial<Extras>) =>
  REMEDIES.find(([pattern, change]) => pattern.test(raw) && !(Object.keys(change)[0]! in tried))?.[1];

/** Thinking can use up the whole output. Where the API allows it, the provider's own limit applies from now on. */
export function adaptToCutAnswer({ ref, api, entry }: Model): void {
  if (!entry.reasoning || !entry.maxTokens || api === OpenClawApi.AnthropicMessages) return;
  changed.set(ref, { ...changed.get(ref), outputLimit: false });
}
