import { isRecord, recordOf } from '@shared/json';

const BYTES_PER_TOKEN = 3;
const COUNTED_FIELDS = ['text', 'content', 'system', 'name', 'description'];

export function estimateAnthropicCountTokensRequestInputTokens(body: unknown): number {
  const { system, messages, tools } = recordOf(body);
  return estimateTokenCountFromUnknown([system, messages, tools]);
}

export function estimateTokenCountFromUnknown(value: unknown): number {
  if (Array.isArray(value)) return value.reduce((sum, part) => sum + estimateTokenCountFromUnknown(part), 0);
  if (isRecord(value)) return estimateTokenCountFromUnknown(COUNTED_FIELDS.map(field => value[field]));
  return value === undefined || value === null ? 0 : Math.ceil(Buffer.byteLength(String(value)) / BYTES_PER_TOKEN);
}
