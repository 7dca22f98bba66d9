import type { OpenClawConfig, SessionEntry } from '@shared/runtime';
import { findModel } from '../models/catalog';
import { optionalText, type Params } from '../server/params';

const PLAIN_SETTINGS = ['thinkingLevel', 'reasoningLevel', 'elevatedLevel', 'responseUsage', 'sendPolicy'] as const;

/** Returns the changes from a patch. Null or an empty text resets a field; missing fields stay. */
export function settingsIn(params: Params, config: OpenClawConfig): Partial<SessionEntry> {
  const changes: Partial<SessionEntry> = {};
  for (const name of PLAIN_SETTINGS) if (name in params) changes[name] = optionalText(params, name) || undefined;
  if (!('model' in params)) return changes;
  const text = optionalText(params, 'model')?.trim();
  const model = text ? findModel(config, text) : undefined;
  return { ...changes, providerOverride: model?.provider, modelOverride: model?.id };
}
