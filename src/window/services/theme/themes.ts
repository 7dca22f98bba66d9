/**
 * Defines the colour themes and turns them into CSS. Each entry of the list goes through `theme`,
 * which completes its tokens and derives its preview; `themeStyles` then writes one rule per theme
 * with its colours as custom properties. Which rule applies depends on the `data-theme` attribute
 * of the root element or, before that is set, on its appearance class. The order of the list
 * carries meaning, because the first theme of an appearance serves as its fallback.
 */
export type Appearance = 'light' | 'dark';

/**
 * The names become part of the CSS variables, so renaming one also changes the variable that style
 * sheets have to use. A new name must be given a colour in every theme before the code compiles.
 */
export type ThemeToken =
  | 'background'
  | 'surface'
  | 'surface-raised'
  | 'surface-hover'
  | 'border'
  | 'foreground'
  | 'text-primary'
  | 'text-secondary'
  | 'text-muted'
  | 'primary'
  | 'primary-foreground'
  | 'success'
  | 'warning'
  | 'danger'
  | 'focus';

export interface ThemeDefinition {
  meta: {
    id: string;
    name: string;
    appearance: Appearance;
    /** Background and three accents of the small picture in the settings. */
    preview: [background: string, first: string, second: string, third: string];
  };
  tokens: Record<ThemeToken, string>;
}

/**
 * The default id before the configuration has been read. It should name an entry of `allThemes`,
 * since lookups by id search that list.
 */
export const DEFAULT_THEME_ID = 'classic-light';

/** The first theme of each appearance is its default. */
export const allThemes: ThemeDefinition[] = [
  theme('classic-light', 'Classic light', 'light', {
    background: '#F8F9FB',
    surface: '#FFFFFF',
    'surface-raised': '#FFFFFF',
    'surface-hover': '#EEF0F5',
    border: '#DDE1EA',
    'text-primary': '#171A23',
    'text-secondary': '#4A5162',
    'text-muted': '#616A7D',
    primary: '#4353D0',
    'primary-foreground': '#FFFFFF',
    success: '#157347',
    warning: '#8A5A00',
    danger: '#C22F3D',
    focus: '#5B6BE8',
  }),
  theme('classic-dark', 'Classic dark', 'dark', {
    background: '#0F1117',
    surface: '#161922',
    'surface-raised': '#1D212C',
    'surface-hover': '#242936',
    border: '#2C3240',
    'text-primary': '#ECEEF4',
    'text-secondary': '#B4BAC9',
    'text-muted': '#949CAF',
    primary: '#97A3FF',
    'primary-foreground': '#10131F',
    success: '#5CCB93',
    warning: '#E5B454',
    danger: '#FF8A8F',
    focus: '#97A3FF',
  }),
  theme('paper', 'Paper', 'light', {
    background: '#FAF6EE',
    surface: '#FFFDF8',
    'surface-raised': '#FFFEFB',
    'surface-hover': '#F1EADC',
    border: '#E3D9C6',
    'text-primary': '#2A231A',
    'text-secondary': '#5C4F3F',
    'text-muted': '#6F6150',
    primary: '#9A4A1C',
    'primary-foreground': '#FFFFFF',
    success: '#3F6B2C',
    warning: '#855600',
    danger: '#B3322B',
    focus: '#C0652F',
  }),
  theme('meadow', 'Meadow', 'light', {
    background: '#F3F8F5',
    surface: '#FBFEFC',
    'surface-raised': '#FFFFFF',
    'surface-hover': '#E4EFE8',
    border: '#CFE0D6',
    'text-primary': '#14231B',
    'text-secondary': '#3F564A',
    'text-muted': '#53695D',
    primary: '#0F6E55',
    'primary-foreground': '#FFFFFF',
    success: '#1C7040',
    warning: '#7E5800',
    danger: '#B8323C',
    focus: '#1E8F70',
  }),
  theme('harbour', 'Harbour', 'dark', {
    background: '#0B1522',
    surface: '#112031',
    'surface-raised': '#182A3E',
    'surface-hover': '#1F344B',
    border: '#2A415A',
    'text-primary': '#E6F0FA',
    'text-secondary': '#ABBFD3',
    'text-muted': '#8FA5BB',
    primary: '#63C5EA',
    'primary-foreground': '#06202E',
    success: '#63D0A2',
    warning: '#EBBD62',
    danger: '#FF9292',
    focus: '#63C5EA',
  }),
  theme('ember', 'Ember', 'dark', {
    background: '#17120F',
    surface: '#201915',
    'surface-raised': '#2A211C',
    'surface-hover': '#342A23',
    border: '#43362D',
    'text-primary': '#F6ECE4',
    'text-secondary': '#CBBAAC',
    'text-muted': '#AE9C8D',
    primary: '#F2A366',
    'primary-foreground': '#2A1405',
    success: '#96C97C',
    warning: '#EDC25C',
    danger: '#FF9184',
    focus: '#F2A366',
  }),
];

/**
 * Has to stay a function declaration: `allThemes` calls it further up while the module loads,
 * which works only because declarations are hoisted. `foreground` is left out of the parameter's
 * type because it repeats `text-primary`.
 */
function theme(
  id: string,
  name: string,
  appearance: Appearance,
  colours: Omit<Record<ThemeToken, string>, 'foreground'>,
): ThemeDefinition {
  // The preview takes its colours from the tokens, so it follows when they change. Its three
  // accents are the border, the surface and the primary colour.
  const { background, border, surface, primary } = colours;
  return {
    meta: { id, name, appearance, preview: [background, border, surface, primary] },
    tokens: { ...colours, foreground: colours['text-primary'] },
  };
}

/** One rule for each theme. Before a theme is applied, the page's early script has set the appearance as a class. */
export function themeStyles(themes: ThemeDefinition[]): string {
  // Searches the list that was passed in, so the fallback for an appearance depends on the order
  // of that list.
  const firstOf = (appearance: Appearance) => themes.find(({ meta }) => meta.appearance === appearance);
  return themes
    .map(definition => {
      const { id, appearance } = definition.meta;
      const isFirst = definition === firstOf(appearance);
      // Lets the first theme of an appearance colour the page while only the class is set:
      // `classic-dark` also matches `:root.dark:not([data-theme])`. As soon as `showTheme` sets
      // the attribute, this part stops matching and the id alone decides.
      const selector = isFirst ? `:root.${appearance}:not([data-theme]), ` : '';
      // For Classic light the token `surface-hover` becomes `--crubel-surface-hover: #EEF0F5;`.
      const variables = Object.entries(definition.tokens).map(([token, colour]) => `--crubel-${token}: ${colour};`);
      // `color-scheme` makes the browser draw its own parts, such as scroll bars and form
      // controls, in the same appearance.
      return `${selector}:root[data-theme="${id}"] { color-scheme: ${appearance}; ${variables.join(' ')} }`;
    })
    .join('\n');
}
