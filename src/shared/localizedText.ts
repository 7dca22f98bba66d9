/** A text of the maker's catalogues: the same in both languages, or one for each. */
export type LocalizedText = string | { en: string; zh: string };
