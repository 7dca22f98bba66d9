/** The form of each family's table; `satisfies Texts` keeps its keys known to the compiler. */
export type Texts = Record<string, readonly [chinese: string, english: string]>;
