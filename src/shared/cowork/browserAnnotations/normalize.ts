/*
 * Turns an unknown value into annotation batches that the rest of the code can read as typed
 * records. Batches are walked in order and their annotations are rebuilt one by one: texts are cut
 * to their limits, edits are reduced to known properties, and unfinished screenshots become
 * failures. All batches draw on one budget of comment characters, so what is kept depends on the
 * order of the input. Malformed input is dropped or replaced by defaults instead of raising an
 * error.
 */
import { isRecord, recordOf } from '../../json';
import {
  type BrowserAnnotationElementEdit,
  type BrowserAnnotationElementInlineStyle,
  type BrowserAnnotationElementPresentation,
  ELEMENT_STYLE_DEFINITIONS,
  hasBrowserAnnotationContent,
} from './elementEdits';
import {
  type BrowserAnnotation,
  type BrowserAnnotationBatch,
  BrowserAnnotationLimit,
  BrowserAnnotationProtocolVersion,
  type BrowserAnnotationScreenshot,
  BrowserAnnotationScreenshotStatus,
} from './records';

type Fields = Record<string, unknown>;

const { MaxAnnotations, MaxCommentLength, MaxTotalCommentLength, MaxExcerptLength, MaxSelectorLength } =
  BrowserAnnotationLimit;

/** Texts of an anchor that become empty if they are missing. */
const ANCHOR_TEXTS: (readonly [field: string, limit: number])[] = [
  ['pageUrl', BrowserAnnotationLimit.MaxUrlLength],
  ['pageTitle', BrowserAnnotationLimit.MaxTitleLength],
  ['selector', MaxSelectorLength],
  ['immediateText', MaxExcerptLength],
  ['nearbyText', MaxExcerptLength],
];
/** The page chooses these freely, too, but not every anchor has them. */
const OPTIONAL_ANCHOR_TEXTS = ['role', 'name', 'tagName', 'selectedText'];

/** Takes batches that come from another process, and leaves out what is malformed or beyond the limits. */
export function normalizeBrowserAnnotationBatches(value: unknown): BrowserAnnotationBatch[] {
  if (!Array.isArray(value)) return [];
  // An object rather than a number, so that the deductions made for one annotation are seen by the
  // next, across batches.
  const budget = { left: MaxTotalCommentLength };
  return value.flatMap((batch: unknown) => {
    if (!isRecord(batch)) return [];
    const annotations: BrowserAnnotation[] = [];
    for (const entry of Array.isArray(batch.annotations) ? batch.annotations : []) {
      // Counts the accepted annotations of this batch, so malformed entries do not use up places.
      if (annotations.length === MaxAnnotations) break;
      const annotation = isRecord(entry) && normalizeAnnotation(entry, budget);
      if (annotation) annotations.push(annotation);
    }
    // A page without annotations would leave a bare heading in the prompt.
    if (!annotations.length) return [];
    // The spread comes first so that the cleaned values replace the given ones; other fields pass
    // through unchanged.
    const kept = {
      ...batch,
      version: BrowserAnnotationProtocolVersion,
      pageUrl: clampText(batch.pageUrl, BrowserAnnotationLimit.MaxUrlLength),
      pageTitle: clampText(batch.pageTitle, BrowserAnnotationLimit.MaxTitleLength),
      annotations,
    };
    return [kept as BrowserAnnotationBatch];
  });
}

function normalizeAnnotation(entry: Fields, budget: { left: number }): BrowserAnnotation | undefined {
  // Takes elementEdit out of the rest, or a malformed one would slip back in with the other
  // fields.
  const { anchor, capture, elementEdit, ...fields } = entry;
  if (!isRecord(anchor) || !isRecord(capture)) return undefined;
  const comment = clampText(entry.comment, MaxCommentLength);
  const edit = normalizeElementEdit(elementEdit);
  // A comment beyond the remaining budget drops its whole annotation rather than being cut, and
  // nothing is deducted for it, so a shorter one later can still fit.
  if (!hasBrowserAnnotationContent(comment, edit) || comment.length > budget.left) return undefined;
  budget.left -= comment.length;
  // Skips absent fields, which would otherwise turn into empty strings.
  const optional = OPTIONAL_ANCHOR_TEXTS.filter(field => field in anchor);
  const texts = [...ANCHOR_TEXTS, ...optional.map(field => [field, MaxExcerptLength] as const)].map(
    ([field, limit]) => [field, clampText(anchor[field], limit)],
  );
  const kept = {
    ...fields,
    comment,
    capture,
    anchor: { ...anchor, ...Object.fromEntries(texts) },
    screenshot: settleScreenshot(entry.screenshot),
    ...(edit && { elementEdit: edit }),
  };
  return kept as unknown as BrowserAnnotation;
}

/** A prompt does not wait for a picture that is still being taken. */
function settleScreenshot(screenshot: unknown): BrowserAnnotationScreenshot {
  const { Ready, Failed } = BrowserAnnotationScreenshotStatus;
  const given = recordOf(screenshot);
  // Requires an asset, since the prompt reads a property of it whenever the status is ready.
  if (given.status === Ready && isRecord(given.asset)) return given as unknown as BrowserAnnotationScreenshot;
  if (given.status === Failed) {
    const { reason, failedAt } = given;
    return {
      status: Failed,
      reason: typeof reason === 'string' ? reason : 'timeout',
      failedAt: typeof failedAt === 'number' ? failedAt : Date.now(),
    };
  }
  // Reached by a capture that is still running, a missing screenshot, an unknown status and a
  // ready one without an asset.
  return { status: Failed, reason: 'timeout', failedAt: Date.now() };
}

function normalizeElementEdit(value: unknown): BrowserAnnotationElementEdit | undefined {
  if (!isRecord(value)) return undefined;
  return {
    canEditText: value.canEditText === true,
    original: normalizeElementPresentation(value.original),
    current: normalizeElementPresentation(value.current),
    originalInlineStyle: normalizeElementInlineStyle(value.originalInlineStyle),
  };
}

function normalizeElementPresentation(value: unknown): BrowserAnnotationElementPresentation {
  if (!isRecord(value)) return {};
  const kept: Fields = {};
  // Not trimmed, because white space at the ends belongs to the element's text.
  const text = clampRawText(value.text, MaxCommentLength);
  // Empty values are left out, so '' on one side and a missing value on the other no longer pass
  // for a change.
  if (text) kept.text = text;
  for (const { key } of ELEMENT_STYLE_DEFINITIONS) {
    if (key === 'opacity') continue;
    const style = clampText(value[key], key === 'fontFamily' ? 256 : 128);
    if (style) kept[key] = style;
  }
  // NaN would survive the clamping below, and it differs from itself, so it would be listed as a
  // change each time. Finite values are moved into the range 0 to 1: 1.7 becomes 1.
  if (typeof value.opacity === 'number' && Number.isFinite(value.opacity)) {
    kept.opacity = Math.min(1, Math.max(0, value.opacity));
  }
  return kept;
}

/**
 * Length limits for the flat fields of older records; the matching priority fields are derived
 * from these names.
 */
const OLDER_INLINE_FIELDS = { color: 128, backgroundColor: 128, opacity: 32, fontFamily: 256 };

function normalizeElementInlineStyle(value: unknown): BrowserAnnotationElementInlineStyle {
  if (!isRecord(value)) return {};
  const kept: Fields = {};
  const given = recordOf(value.styles);
  // Goes by the known properties rather than the given keys, so unknown ones do not get through.
  const styles = ELEMENT_STYLE_DEFINITIONS.flatMap(({ key }) => {
    const declaration = given[key];
    if (!isRecord(declaration)) return [];
    return [[key, { value: clampRawText(declaration.value, 256), priority: clampText(declaration.priority, 16) }]];
  });
  // The key stays absent when no declaration was usable.
  if (styles.length) kept.styles = Object.fromEntries(styles);
  for (const [field, limit] of Object.entries(OLDER_INLINE_FIELDS)) {
    const style = clampRawText(value[field], limit);
    const priority = clampText(value[`${field}Priority`], 16);
    if (style) kept[field] = style;
    if (priority) kept[`${field}Priority`] = priority;
  }
  return kept;
}

/**
 * NULs go first because trim does not remove them and would stop at one. Cutting comes last, so
 * white space at the start does not use up the limit.
 */
const clampText = (value: unknown, limit: number): string => withoutNul(value).trim().slice(0, limit);

const clampRawText = (value: unknown, limit: number): string => withoutNul(value).slice(0, limit);

/**
 * Anything but a string becomes empty, which lets callers pass fields of unknown type.
 */
const withoutNul = (value: unknown): string => (typeof value === 'string' ? value.replaceAll('\0', '') : '');
