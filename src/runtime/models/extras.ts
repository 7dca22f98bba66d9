import { FailoverReason } from '@shared/runtime';
import { log } from '../log';
import type { Model } from './catalog';
import type { ModelFailure } from './failure';

/** What we put into requests of our own accord. Endpoints differ in what of it they take. */
export interface Extras {
  /** Asks the model to think. */
  reasoning: boolean;
  /** Says how many tokens the thinking may take; newer models decide that themselves. */
  thinkingBudget: boolean;
  /** Earlier thinking, given back to the model: where there was any, in every answer, or nowhere. */
  thoughts: 'own' | 'always' | 'never';
  cacheMarks: boolean;
  streamOptions: boolean;
  outputLimit: boolean;
}

const ALL: Extras = {
  reasoning: true,
  thinkingBudget: true,
  thoughts: 'own',
  cacheMarks: true,
  streamOptions: true,
  outputLimit: true,
};

/** By model reference, until the gateway ends. */
const changed = new Map<string, Partial<Extras>>();

export const extrasOf = (model: Model): Extras => ({ ...ALL, ...changed.get(model.ref) });

/** What a refusal asks for; the first that was not tried yet is. */
const REMEDIES: [RegExp, Partial<Extras>][] = [
  [
    /(missing|must be passed|required).*reasoning_content|reasoning_content.*(missing|must be passed|required)/is,
    { thoughts: 'always' },
  ],
  [/reasoning_content|signature/i, { thoughts: 'never' }],
  [/thinking\.type\.adaptive|budget_tokens/i, { thinkingBudget: false }],
  [/reasoning|thinking|effort/i, { reasoning: false }],
  [/cache_control/i, { cacheMarks: false }],
  [/stream_options|include_usage/i, { streamOptions: false }],
  [/max_(completion_|output_)?tokens/i, { outputLimit: false }],
];

/** Whether a failure was the fault of such a field; the model's requests go out in another form from now on. */
export function adaptTo(model: Model, { reason, detail: { raw } }: ModelFailure): boolean {
  if (reason !== FailoverReason.BadRequest || !raw) return false;
  const tried = changed.get(model.ref) ?? {};
  const remedy = REMEDIES.find(([pattern, change]) => pattern.test(raw) && !(Object.keys(change)[0]! in tried))?.[1];
  if (!remedy) return false;
  changed.set(model.ref, { ...tried, ...remedy });
  log('model', `${model.ref} refuses the request: asking again with ${JSON.stringify(remedy)}`);
  return true;
}
