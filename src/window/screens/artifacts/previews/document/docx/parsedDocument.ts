/** What the renderer has read from a file, as far as it is looked at or changed before it is drawn. */
export interface ParsedDocument {
  documentPart: { body: ParsedElement & { props?: SectionProps } };
  parts: ParsedPart[];
  stylesPart?: { styles: { id?: string; paragraphProps?: { pageBreakBefore?: boolean; tabs?: TabStop[] } }[] };
  numberingPart?: { domNumberings: NumberingLevel[] };
  settingsPart?: { settings?: { evenAndOddHeaders?: boolean } };
  extendedPropsPart?: { props?: { pages?: number } };
}

interface ParsedPart {
  rootElement?: ParsedElement;
  /** What it was read from, and how it is read. */
  _xmlDocument?: XMLDocument;
  parseXml?(root: Element): void;
}

interface TabStop {
  /** "left", "center" or "right". */
  style?: string;
  /** "dot", if the gap is filled. */
  leader?: string;
}

export interface ParsedElement {
  type: string;
  children?: ParsedElement[];
  className?: string;
  /** Of text. */
  text?: string;
  /** Of a break. */
  break?: string;
  /** Of a symbol. */
  font?: string;
  char?: number;
  /** Of a part of a field. */
  charType?: string;
  /** Of a paragraph. */
  styleName?: string;
  tabs?: TabStop[];
  pageBreakBefore?: boolean;
  /** Of the last paragraph of a section. */
  sectionProps?: SectionProps;
  /** Of a row, and null where the file says no more than that it is one. */
  isHeader?: boolean | null;
  /** How many columns a cell takes. */
  span?: number | null;
  cssStyle?: Record<string, string>;
}

export interface SectionProps {
  type?: string;
  titlePage?: boolean;
  headerRefs?: PartReference[];
  footerRefs?: PartReference[];
  pageNumber?: PageNumbering;
}

interface PartReference {
  id: string;
  /** Of the pages that it is for: "default", "first" or "even". */
  type: string;
}

export interface PageNumbering {
  /** Of the first page, where it does not go on from the one before. */
  start?: number | null;
  /** "upperRoman" and others. */
  format?: string | null;
}

export interface NumberingLevel {
  levelText?: string;
  rStyle: Record<string, string>;
}
