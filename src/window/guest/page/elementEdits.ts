/*
 * Reads an element's text and styles into an edit record, writes edits onto the live element and
 * takes them back again. readElementEdit makes the starting record, continueElementEdit lays a
 * saved one over a fresh reading, and applyElementEdit compares current with original field by
 * field. A module-wide map remembers what was overwritten on each element, so fields that were not
 * edited stay as the page set them. Restoring is an apply in which current equals original.
 */
import {
  type BrowserAnnotationElementEdit,
  type BrowserAnnotationElementInlineStyle,
  type BrowserAnnotationElementPresentation,
  type BrowserAnnotationElementStyleProperty,
  BrowserAnnotationLimit,
  ELEMENT_STYLE_DEFINITIONS,
  type InlineDeclaration,
} from '@shared/cowork/browserAnnotations';

/** What we wrote to an element of the page. The rest of its look is the page's own business. */
interface Written {
  /**
   * Properties whose inline value on the element is ours at the moment; a key leaves the set when
   * its original is put back.
   */
  styles: Set<BrowserAnnotationElementStyleProperty>;
  /** The whole original text. Records only keep its beginning. */
  text?: string;
}

/**
 * Keyed weakly, so an element that the page drops can be collected along with its marks.
 */
const written = new WeakMap<HTMLElement, Written>();

/**
 * These four are also stored flat, as color and colorPriority, beside the nested styles.
 */
const OLDER_FIELDS = ['color', 'backgroundColor', 'opacity', 'fontFamily'] as const;

export function readElementEdit(element: HTMLElement): BrowserAnnotationElementEdit {
  const computed = getComputedStyle(element);
  const original: BrowserAnnotationElementPresentation = { text: readText(element) };
  const styles: NonNullable<BrowserAnnotationElementInlineStyle['styles']> = {};
  for (const { key, cssProperty } of ELEMENT_STYLE_DEFINITIONS) {
    const value = computed.getPropertyValue(cssProperty);
    // Opacity is compared as a number: "0.5" becomes 0.5, and a value that does not parse counts
    // as 1.
    if (key === 'opacity') original.opacity = Number.isFinite(Number.parseFloat(value)) ? Number.parseFloat(value) : 1;
    else original[key] = value;
    // The inline declaration is kept besides the computed value, because writing the computed one
    // back would pin a look that came from a stylesheet.
    styles[key] = {
      value: element.style.getPropertyValue(cssProperty),
      priority: element.style.getPropertyPriority(cssProperty),
    };
  }
  const older = OLDER_FIELDS.flatMap(key => [
    [key, styles[key]!.value],
    [`${key}Priority`, styles[key]!.priority],
  ]);
  return {
    canEditText: element.childElementCount === 0,
    original,
    current: { ...original },
    originalInlineStyle: { styles, ...Object.fromEntries(older) },
  };
}

/** Overlays a fresh reading with what was saved, because the page now shows the edited look. */
export function continueElementEdit(element: HTMLElement, saved: BrowserAnnotationElementEdit | undefined) {
  const fresh = readElementEdit(element);
  if (!saved) return fresh;
  const inline = saved.originalInlineStyle;
  // Saved declarations win, since the fresh inline style may already hold our own edits.
  const styles = { ...fresh.originalInlineStyle.styles, ...inline.styles };
  // A saved record may have only the flat fields; without this step the fresh, possibly edited,
  // declaration would pass for the original.
  for (const key of OLDER_FIELDS) if (!inline.styles?.[key]) styles[key] = inlineDeclaration(inline, key);
  return {
    canEditText: saved.canEditText,
    original: { ...fresh.original, ...saved.original },
    current: { ...fresh.current, ...saved.current },
    originalInlineStyle: { ...fresh.originalInlineStyle, ...inline, styles },
  };
}

export function applyElementEdit(element: HTMLElement, edit: BrowserAnnotationElementEdit): void {
  const { original, current, originalInlineStyle, canEditText } = edit;
  const marks = written.get(element) ?? { styles: new Set() };
  written.set(element, marks);

  if (canEditText && current.text !== original.text) {
    // Taken only at the first write, as a later run would read back our own text.
    marks.text ??= element.textContent ?? '';
    // The record covers just the first MaxCommentLength characters, so the rest of the original is
    // appended. With a limit of 10, a text of 14 would keep its last 4 behind the edited part.
    writeText(element, (current.text ?? '') + marks.text.slice(BrowserAnnotationLimit.MaxCommentLength));
  } else if (marks.text !== undefined) {
    writeText(element, marks.text);
    marks.text = undefined;
  }

  for (const { key, cssProperty } of ELEMENT_STYLE_DEFINITIONS) {
    if (current[key] !== original[key]) {
      marks.styles.add(key);
      const value = current[key];
      // An emptied value drops the inline declaration and lets the page's stylesheets decide.
      if (value === undefined || value === '') element.style.removeProperty(cssProperty);
      else element.style.setProperty(cssProperty, String(value), 'important');
    } else if (marks.styles.delete(key)) {
      // Reached only for a style we had written, so restoring twice changes nothing the second
      // time.
      const { value, priority } = inlineDeclaration(originalInlineStyle, key);
      if (value) element.style.setProperty(cssProperty, value, priority);
      else element.style.removeProperty(cssProperty);
    }
  }
}

export function restoreElementEdit(element: HTMLElement, edit: BrowserAnnotationElementEdit): void {
  applyElementEdit(element, { ...edit, current: edit.original });
}

/**
 * Compares the serialized current looks, so the order of keys counts; two missing edits are the
 * same.
 */
export const sameElementChanges = (a?: BrowserAnnotationElementEdit, b?: BrowserAnnotationElementEdit): boolean =>
  JSON.stringify(a?.current) === JSON.stringify(b?.current);

const readText = (element: HTMLElement): string =>
  (element.textContent ?? '').slice(0, BrowserAnnotationLimit.MaxCommentLength);

/** Keeps the text node if there is one, because the page's framework may hold on to it. */
function writeText(element: HTMLElement, text: string): void {
  const { firstChild } = element;
  if (firstChild instanceof Text && !firstChild.nextSibling) firstChild.data = text;
  else element.textContent = text;
}

function inlineDeclaration(
  inline: BrowserAnnotationElementInlineStyle,
  key: BrowserAnnotationElementStyleProperty,
): InlineDeclaration {
  const older = inline as Record<string, string | undefined>;
  // The nested form wins over the flat one. If neither exists, the empty value makes
  // applyElementEdit remove the property.
  return inline.styles?.[key] ?? { value: older[key] ?? '', priority: older[`${key}Priority`] ?? '' };
}
