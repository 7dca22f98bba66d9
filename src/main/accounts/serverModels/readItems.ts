/*
 * Narrows an untyped list to items whose fields have the expected types. Entries that are not
 * records are dropped first, then null fields are removed, then the types are checked. The order
 * matters, because the check accepts a missing field but not a null one.
 */
import type { ServerModelItem } from '@shared/accounts/serverModels';
import { isRecord } from '@shared/json';

/**
 * The key type makes the compiler ask for an entry here when ServerModelItem gains a field.
 * runtimeProfile is left out, so its value does not decide whether an item is kept.
 */
const FIELDS: Record<Exclude<keyof ServerModelItem, 'runtimeProfile'>, 'string' | 'boolean' | 'number'> = {
  modelId: 'string',
  modelName: 'string',
  provider: 'string',
  apiFormat: 'string',
  supportsImage: 'boolean',
  supportsVideo: 'boolean',
  supportsThinking: 'boolean',
  supportsToolCalling: 'boolean',
  agenticReady: 'boolean',
  contextWindow: 'number',
  maxTokens: 'number',
  explicitContextCache: 'boolean',
  description: 'string',
  costMultiplier: 'number',
};

/** Returns the usable models of the service's list. Null counts as missing. */
export function readServerModelItems(list: unknown[]): ServerModelItem[] {
  const items = list.filter(isRecord).map(withoutNulls).filter(isItem);
  const rest = list.length - items.length;
  if (rest > 0) console.warn(`[Auth:getModels] passed over ${rest} model(s) with fields of a wrong type`);
  return items;
}

const withoutNulls = (item: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(item).filter(([, value]) => value !== null));

/**
 * Only modelId is required. { modelId: 'a' } passes, while { modelId: 'a', maxTokens: '8' } fails,
 * because a string stands where a number belongs.
 */
function isItem(item: Record<string, unknown>): item is Record<string, unknown> & ServerModelItem {
  if (typeof item.modelId !== 'string') return false;
  return Object.entries(FIELDS).every(([name, type]) => item[name] === undefined || typeof item[name] === type);
}
