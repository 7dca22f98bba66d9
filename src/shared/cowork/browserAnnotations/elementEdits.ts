/*
 * Defines which properties of an element an annotation can edit and works out what an edit
 * changed. One table of styles is the source of the property types, the labels and the order of
 * the list, so a new entry there reaches the comparison without further code. An edit holds two
 * snapshots of the element; they are compared property by property, and the resulting changes also
 * decide whether an annotation without a comment is worth keeping.
 */
import type { ValueOf } from '../../valueOf';

interface StyleDefinition {
  /** As the prompt calls it. */
  label: string;
  /**
   * The hyphenated name of CSS, whereas the key of the entry is the camel-case one:
   * backgroundColor goes with background-color.
   */
  cssProperty: string;
}

/** In the order in which changes are listed. */
const STYLES = {
  color: { label: 'Text color', cssProperty: 'color' },
  backgroundColor: { label: 'Background color', cssProperty: 'background-color' },
  fontSize: { label: 'Font size', cssProperty: 'font-size' },
  fontFamily: { label: 'Font family', cssProperty: 'font-family' },
  fontWeight: { label: 'Font weight', cssProperty: 'font-weight' },
  borderRadius: { label: 'Border radius', cssProperty: 'border-radius' },
  borderColor: { label: 'Border color', cssProperty: 'border-color' },
  borderWidth: { label: 'Border width', cssProperty: 'border-width' },
  paddingTop: { label: 'Padding top', cssProperty: 'padding-top' },
  paddingRight: { label: 'Padding right', cssProperty: 'padding-right' },
  paddingBottom: { label: 'Padding bottom', cssProperty: 'padding-bottom' },
  paddingLeft: { label: 'Padding left', cssProperty: 'padding-left' },
  marginTop: { label: 'Margin top', cssProperty: 'margin-top' },
  marginRight: { label: 'Margin right', cssProperty: 'margin-right' },
  marginBottom: { label: 'Margin bottom', cssProperty: 'margin-bottom' },
  marginLeft: { label: 'Margin left', cssProperty: 'margin-left' },
  width: { label: 'Width', cssProperty: 'width' },
  height: { label: 'Height', cssProperty: 'height' },
  opacity: { label: 'Opacity', cssProperty: 'opacity' },
  flexDirection: { label: 'Flex direction', cssProperty: 'flex-direction' },
  justifyContent: { label: 'Justify content', cssProperty: 'justify-content' },
  alignItems: { label: 'Align items', cssProperty: 'align-items' },
  gap: { label: 'Gap', cssProperty: 'gap' },
  rowGap: { label: 'Row gap', cssProperty: 'row-gap' },
  columnGap: { label: 'Column gap', cssProperty: 'column-gap' },
} satisfies Record<string, StyleDefinition>;

export type BrowserAnnotationElementStyleProperty = keyof typeof STYLES;
export type BrowserAnnotationElementChangeProperty = 'text' | BrowserAnnotationElementStyleProperty;

/**
 * Object.keys keeps the order in which such keys were written, so moving an entry of the table
 * moves its line in the prompt. The cast is needed because the result is typed as plain strings.
 */
const STYLE_PROPERTIES = Object.keys(STYLES) as BrowserAnnotationElementStyleProperty[];

/**
 * Carries the key inside the entry, so that a loop over the list needs no second lookup.
 */
export const ELEMENT_STYLE_DEFINITIONS = STYLE_PROPERTIES.map(key => ({ key, ...STYLES[key] }));

export const browserAnnotationElementStyleLabels = Object.fromEntries(
  ELEMENT_STYLE_DEFINITIONS.map(({ key, label }) => [key, label]),
) as Record<BrowserAnnotationElementStyleProperty, string>;

/** Values as the browser computes them. */
export type BrowserAnnotationElementPresentation = {
  text?: string;
  /**
   * The one numeric value, which is why opacity is excluded from the mapped string properties
   * below.
   */
  opacity?: number;
} & { [Property in Exclude<BrowserAnnotationElementStyleProperty, 'opacity'>]?: string };

/**
 * One CSS declaration, with its priority apart from the value as in the browser's style interface.
 */
export interface InlineDeclaration {
  value: string;
  priority: string;
}

/** The element's own declarations, to undo an edit exactly. */
export interface BrowserAnnotationElementInlineStyle {
  styles?: { [Property in BrowserAnnotationElementStyleProperty]?: InlineDeclaration };

  // The form of older records, for four of the properties.
  color?: string;
  colorPriority?: string;
  backgroundColor?: string;
  backgroundColorPriority?: string;
  opacity?: string;
  opacityPriority?: string;
  fontFamily?: string;
  fontFamilyPriority?: string;
}

export interface BrowserAnnotationElementEdit {
  /** Whether the element held nothing but text. */
  canEditText: boolean;
  /**
   * Compared with the current values under the same keys. A property that is absent on one side
   * only counts as changed.
   */
  original: BrowserAnnotationElementPresentation;
  current: BrowserAnnotationElementPresentation;
  /**
   * Plays no part in the comparison of the two snapshots.
   */
  originalInlineStyle: BrowserAnnotationElementInlineStyle;
}

export interface BrowserAnnotationElementChange {
  property: BrowserAnnotationElementChangeProperty;
  /**
   * Undefined when the snapshot lacks the property.
   */
  originalValue: ValueOf<BrowserAnnotationElementPresentation>;
  currentValue: ValueOf<BrowserAnnotationElementPresentation>;
}

export function getBrowserAnnotationElementChanges(
  edit: BrowserAnnotationElementEdit | undefined,
): BrowserAnnotationElementChange[] {
  if (!edit) return [];
  // Text comes first and is added by hand because it is not a style.
  const properties: BrowserAnnotationElementChangeProperty[] = ['text', ...STYLE_PROPERTIES];
  return properties
    .map(property => ({
      property,
      originalValue: edit.original[property],
      currentValue: edit.current[property],
    }))
    .filter(({ originalValue, currentValue }) => originalValue !== currentValue);
}

/**
 * A comment of nothing but white space does not count, but a single changed property is enough
 * without any comment.
 */
export function hasBrowserAnnotationContent(comment?: string, edit?: BrowserAnnotationElementEdit): boolean {
  return !!comment?.trim() || getBrowserAnnotationElementChanges(edit).length > 0;
}
