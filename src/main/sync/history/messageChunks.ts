/*
 * Collects strings from values of unknown nesting, guided by a `MessageShape`. Both walkers go
 * through lists and container fields recursively, take a record's own fields before nested ones,
 * and drop blank strings. Values of other kinds give an empty list.
 */
import { isRecord } from '@shared/json';

/** Describes which fields contain text and which contain nested parts. */
export interface MessageShape {
  texts: string[];
  containers: string[];
}

const REASONING_FIELDS = ['reasoning_content', 'reasoning', 'reasoning_text'];

/** Returns the visible texts, trimmed and in order. */
export function textChunks(value: unknown, shape: MessageShape): string[] {
  // A bare string counts as visible text. `thinkingChunks` has no such case, so it does not report
  // a plain string as a thought.
  if (typeof value === 'string') return [value.trim()].filter(Boolean);
  if (Array.isArray(value)) return value.flatMap(item => textChunks(item, shape));
  if (!isRecord(value)) return [];
  return [
    ...trimmedFields(value, shape.texts),
    ...shape.containers.flatMap(container => textChunks(value[container], shape)),
  ];
}

/** Returns the thoughts in order. */
export function thinkingChunks(value: unknown, shape: MessageShape): string[] {
  if (Array.isArray(value)) return value.flatMap(item => thinkingChunks(item, shape));
  if (!isRecord(value)) return [];
  // The `thinking` field counts only in a record of that type, while the reasoning fields count in
  // any record.
  return [
    ...(value.type === 'thinking' ? trimmedFields(value, ['thinking']) : []),
    ...trimmedFields(value, REASONING_FIELDS),
    ...shape.containers.flatMap(container => thinkingChunks(value[container], shape)),
  ];
}

function trimmedFields(record: Record<string, unknown>, fields: string[]): string[] {
  return fields
    .map(field => record[field])
    .map(value => (typeof value === 'string' ? value.trim() : ''))
    .filter(Boolean);
}
