import { isRecord, parseJson } from '@shared/json';
import type { Schema } from './layout';

export type FieldKind = 'switch' | 'choice' | 'number' | 'whole' | 'list' | 'json' | 'text';

export function fieldKind({ type, enum: choices, items }: Schema): FieldKind {
  if (Array.isArray(choices)) return 'choice';
  if (type === 'boolean') return 'switch';
  if (type === 'integer') return 'whole';
  if (type === 'number') return 'number';
  if (type === 'array') return isRecord(items) && items.type !== undefined && items.type !== 'string' ? 'json' : 'list';
  return type === 'object' ? 'json' : 'text';
}

/** What the field shows for a value. */
export function toText(kind: FieldKind, value: unknown): string {
  if (value === undefined || value === null) return '';
  if (kind === 'list' && Array.isArray(value)) return value.join('\n');
  return typeof value === 'object' ? JSON.stringify(value, null, 2) : String(value);
}

/** What is stored for a text. A text that does not fit is kept as it is, so that it can be corrected. */
export function fromText(kind: FieldKind, text: string): unknown {
  if (!text.trim()) return undefined;
  if (kind === 'list') return text.split('\n');
  const parsed = kind === 'number' || kind === 'whole' || kind === 'json' ? parseJson(text) : undefined;
  return fits(kind, parsed) ? parsed : text;
}

/** Whether a stored value is of the kind that the field is for. */
export function fits(kind: FieldKind, value: unknown): boolean {
  if (kind === 'number') return typeof value === 'number';
  if (kind === 'whole') return Number.isInteger(value);
  if (kind === 'json') return typeof value === 'object' && value !== null;
  return true;
}
