import { mapSecrets } from '@main/storage';
import { APP_CONFIG_KEY, PRIVACY_AGREED_KEY } from '@shared/app/appConfig';
import { isRecord } from '@shared/json';
import { METHOD_NOT_FOUND } from './registry';

/** Stands for a secret in a browser's page, which only needs to know that there is one. */
const MARK = '********';
const mark = (text: string) => text && MARK;

const READABLE_KEYS: unknown[] = [APP_CONFIG_KEY, PRIVACY_AGREED_KEY];

/** Refuses to read other stored values. A mark that comes back leaves the stored secret as it is. */
export function screenParams(method: string, params: unknown[]): unknown[] {
  const [first] = params;
  if (method === 'store.get' && !READABLE_KEYS.includes(first)) throw new Error(`${METHOD_NOT_FOUND}${method}`);
  if (method !== 'cowork.setConfig' || !isRecord(first) || first.embeddingRemoteApiKey !== MARK) return params;
  const { embeddingRemoteApiKey: _, ...config } = first;
  return [config];
}

export function hideSecrets(method: string, answer: unknown): unknown {
  if (method === 'store.get') return mapSecrets(answer, mark);
  if (method !== 'cowork.getConfig' || !isRecord(answer) || !isRecord(answer.config)) return answer;
  const { embeddingRemoteApiKey: key } = answer.config;
  return { ...answer, config: { ...answer.config, embeddingRemoteApiKey: mark(key as string) } };
}
