import { FailoverReason } from '@shared/runtime';
import { log } from '../log';
import type { Model } from './catalog';
import type { ModelFailure } from './failure';

/** Fields that we add of our own accord; an endpoint that refuses one gets the call again without it. */
export interface Extras {
  reasoning: boolean;
  cacheMarks: boolean;
  streamOptions: boolean;
  outputLimit: boolean;
}

const ALL: Extras = { reasoning: true, cacheMarks: true, streamOptions: true, outputLimit: true };

/** By model reference, until the gateway ends. */
const refused = new Map<string, Partial<Extras>>();

export const extrasOf = (model: Model): Extras => ({ ...ALL, ...refused.get(model.ref) });

const FIELD_NAMES: [keyof Extras, RegExp][] = [
  ['reasoning', /reasoning|thinking|effort/i],
  ['cacheMarks', /cache_control/i],
  ['streamOptions', /stream_options|include_usage/i],
  ['outputLimit', /max_(completion_|output_)?tokens/i],
];

/** Whether a failure was the fault of such a field; it is left out from now on. */
export function dropRefusedField(model: Model, { reason, detail: { raw } }: ModelFailure): boolean {
  if (reason !== FailoverReason.BadRequest || !raw) return false;
  const extras = extrasOf(model);
  const field = FIELD_NAMES.find(([name, pattern]) => extras[name] && pattern.test(raw))?.[0];
  if (!field) return false;
  refused.set(model.ref, { ...refused.get(model.ref), [field]: false });
  log('model', `${model.ref} refuses ${field}: asking without it`);
  return true;
}
