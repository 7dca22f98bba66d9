import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import type { MemorySearchConfig } from '@shared/runtime';
import type { Dispatcher } from 'undici';
import { log } from '../log';

const BASES: Record<string, string> = {
  openai: 'https://api.openai.com/v1',
  mistral: 'https://api.mistral.ai/v1',
  gemini: 'https://generativelanguage.googleapis.com/v1beta/openai',
  voyage: 'https://api.voyageai.com/v1',
  ollama: 'http://127.0.0.1:11434/v1',
};

/** A search waits this long for vectors, then continues with words only. */
export const EMBEDDING_TIMEOUT_MS = 5_000;
const PAUSE_AFTER_FAILURE_MS = 10 * 60_000;
const MAX_CHARS = 4_000;

/** A service that returns vectors for texts. */
export interface Embeddings {
  provider: string;
  model: string;
  url: string;
  apiKey?: string;
  /** Weight of the vectors against the words, from 0 to 1. */
  weight: number;
}

/** Returns undefined unless embeddings are switched on and a model is chosen. */
export function embeddingsOf(config: MemorySearchConfig = {}): Embeddings | undefined {
  const { provider = 'none', model, remote, query } = config;
  const base = remote?.baseUrl || BASES[provider];
  if (!model || !base) return undefined;
  return {
    provider,
    model,
    url: `${base.replace(/\/+$/, '')}/embeddings`,
    apiKey: remote?.apiKey,
    weight: query?.hybrid?.vectorWeight ?? 0.7,
  };
}

/** The key includes address, model and API key, so that a change takes effect at once. */
const restingUntil = new Map<string, number>();
const nameOf = ({ url, model, apiKey }: Embeddings) => `${url} ${model} ${apiKey}`;

export const isResting = (service: Embeddings) => (restingUntil.get(nameOf(service)) ?? 0) > Date.now();

/** Pauses the service for a while after a failure. */
export function letRest(service: Embeddings, error: unknown): void {
  log('memory', `no embeddings, searching by words alone: ${errorText(error)}`);
  restingUntil.set(nameOf(service), Date.now() + PAUSE_AFTER_FAILURE_MS);
}

let dispatcher: Dispatcher | undefined;

/** Returns one vector of length 1 per text. */
export async function embed(
  { url, apiKey, model }: Embeddings,
  texts: readonly string[],
  signal: AbortSignal,
): Promise<Float32Array[]> {
  const { EnvHttpProxyAgent, fetch } = await import('../tools/web/client');
  dispatcher ??= new EnvHttpProxyAgent();
  const answer = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(apiKey && { authorization: `Bearer ${apiKey}` }) },
    body: JSON.stringify({ model, input: texts.map(text => text.slice(0, MAX_CHARS)) }),
    signal,
    dispatcher,
  });
  if (!answer.ok) throw new Error(`status ${answer.status}`);
  const vectors = vectorsIn(await answer.json());
  if (vectors.length !== texts.length) throw new Error('the answer holds other vectors than asked for');
  return vectors;
}

function vectorsIn(answer: unknown): Float32Array[] {
  const data = isRecord(answer) && Array.isArray(answer.data) ? answer.data : [];
  const numbers = data.map(item => (isRecord(item) && Array.isArray(item.embedding) ? item.embedding : []));
  if (numbers.some(each => !each.length || each.length !== numbers[0]!.length || !each.every(Number.isFinite))) {
    throw new Error('the answer holds no vectors');
  }
  return numbers.map(each => toUnit(Float32Array.from(each)));
}

function toUnit(vector: Float32Array): Float32Array {
  const length = Math.sqrt(vector.reduce((sum, number) => sum + number * number, 0)) || 1;
  return vector.map(number => number / length);
}
