/*
 * Gathers what is known about a failed run into one detail object, prints it as text and restores
 * it from storage. Building and reading both trim the values and leave out blank ones. Both also
 * refuse to return an empty object, so a detail that comes from either has at least one field with
 * text. They differ in the result for nothing: undefined when building, null when reading.
 */
import { isRecord } from '../../json';
import { isValueOf } from '../../valueOf';
import { CoworkErrorModelSource } from '../enums';
import type { CoworkErrorDetail } from '../records';

type Field = keyof CoworkErrorDetail;

/**
 * Sets the order of the printed lines and also limits what is read back: a field missing from this
 * list is neither shown nor restored.
 */
const DISPLAY_ORDER: readonly Field[] = [
  'provider',
  'providerDisplayName',
  'model',
  'modelSource',
  'httpCode',
  'providerErrorType',
  'failoverReason',
  'providerRuntimeFailureKind',
  'providerErrorMessagePreview',
  'rawErrorMessage',
  'rawErrorPreview',
];

/**
 * The fields copied straight from the metadata. The model source, the display name and the raw
 * message come from inputs of their own, so metadata cannot set them.
 */
const METADATA_FIELDS = [
  'provider',
  'model',
  'httpCode',
  'providerErrorType',
  'providerErrorMessagePreview',
  'rawErrorPreview',
  'failoverReason',
  'providerRuntimeFailureKind',
] as const satisfies readonly Field[];

export interface CoworkErrorDetailInput {
  rawErrorMessage?: string;
  /** The message that was shown to the user. */
  displayMessage?: string;
  providerDisplayName?: string;
  modelSource?: string;
  metadata?: Record<string, string | undefined>;
}

export const isCoworkErrorModelSource = (value: unknown): value is CoworkErrorModelSource =>
  isValueOf(CoworkErrorModelSource, value);

export function buildCoworkErrorDetail(input: CoworkErrorDetailInput): CoworkErrorDetail | undefined {
  const detail: CoworkErrorDetail = {};
  for (const field of METADATA_FIELDS) {
    const value = input.metadata?.[field]?.trim();
    if (value) detail[field] = value;
  }
  // An unknown source is dropped without failing the rest of the detail.
  if (isCoworkErrorModelSource(input.modelSource)) detail.modelSource = input.modelSource;
  const providerDisplayName = input.providerDisplayName?.trim();
  if (providerDisplayName) detail.providerDisplayName = providerDisplayName;
  const rawErrorMessage = input.rawErrorMessage?.trim();
  // Left out if the user has already read the same words; white space at the ends does not count
  // as a difference.
  if (rawErrorMessage && rawErrorMessage !== input.displayMessage?.trim()) detail.rawErrorMessage = rawErrorMessage;
  return Object.keys(detail).length > 0 ? detail : undefined;
}

export function formatCoworkErrorDetailText(detail: CoworkErrorDetail): string {
  // Trims again, because a detail passed in need not come from the functions here. Fields without
  // text produce no line.
  return DISPLAY_ORDER.map(field => [field, detail[field]?.trim()])
    .filter(([, value]) => value)
    .map(([field, value]) => `${field}: ${value}`)
    .join('\n');
}

/** Reads back what was stored with an error message. */
export function parseCoworkErrorDetail(value: unknown): CoworkErrorDetail | null {
  if (!isRecord(value)) return null;
  const entries = DISPLAY_ORDER.flatMap(field => {
    const stored = value[field];
    const text = typeof stored === 'string' ? stored.trim() : '';
    // An empty array makes `flatMap` skip the field. The double brackets below are needed because
    // it flattens one level, which must leave the pair intact.
    if (!text || (field === 'modelSource' && !isCoworkErrorModelSource(text))) return [];
    return [[field, text]];
  });
  // `Object.fromEntries` loses the types of the keys. The cast holds because the keys come from
  // `DISPLAY_ORDER` and the model source was checked above.
  return entries.length > 0 ? (Object.fromEntries(entries) as CoworkErrorDetail) : null;
}
