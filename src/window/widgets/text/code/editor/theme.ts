/*
 * Holds the look of the code editors in two parts. baseTheme has the rules that are the same in
 * light and dark: most of its colours are CSS variables, and the tints for changes and matches are
 * translucent. An editor takes it once, when created. themeFor gives the part that depends on
 * isDark, which useReadOnlyEditor swaps in place, while DiffView builds its view anew. Its
 * highlighter only puts class names on the tokens; colourCode uses the same one, so code looks
 * alike with and without an editor.
 */
import { syntaxHighlighting } from '@codemirror/language';
import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { classHighlighter } from '@lezer/highlight';

/**
 * A reference that the browser resolves, so a new font size reaches the editors without another
 * theme. heightOf in CodeBlock reckons with the same variable.
 */
const code = 'var(--crubel-code-font-size)';
/**
 * The variable ends up inside calc, so a size of 13px gives 12px here. Line numbers and the count
 * of matches use it.
 */
const smaller = `calc(${code} - 1px)`;
/**
 * Frame shared by the search field and the arrow buttons. They spread it before their own
 * properties, so that a property they name themselves wins.
 */
const control = {
  border: '1px solid var(--crubel-border)',
  borderRadius: '6px',
  fontSize: code,
};

/** Shared by all views of code. */
export const baseTheme = EditorView.theme({
  '&': { fontSize: code, backgroundColor: 'transparent', color: 'var(--crubel-foreground)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    fontFamily: '"SF Mono", "Fira Code", Menlo, Monaco, "Courier New", monospace',
    lineHeight: '1.55',
  },
  '.cm-cursor': { display: 'none' },
  '.cm-gutters': {
    border: 'none',
    backgroundColor: 'var(--crubel-surface)',
    color: 'var(--crubel-text-muted)',
    userSelect: 'none',
  },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '2.5em', fontSize: smaller },

  '&.cm-merge-b .cm-deletedChunk, .cm-deletedChunk': { backgroundColor: 'rgb(239 68 68 / 12%)' },
  '&.cm-merge-b .cm-changedLine': { backgroundColor: 'rgb(34 197 94 / 12%)' },
  '&.cm-merge-b .cm-insertedLine': { background: 'none' },
  '&.cm-merge-b .cm-changedText, &.cm-merge-b .cm-deletedText, .cm-deletedChunk .cm-deletedText': {
    background: 'rgb(234 179 8 / 28%)',
  },
  '.cm-searchMatch': { backgroundColor: 'rgb(245 158 11 / 30%)' },
  '.cm-searchMatch-selected': { backgroundColor: 'rgb(249 115 22 / 60%)' },

  '.cm-panels': { backgroundColor: 'var(--crubel-surface-raised)', color: 'var(--crubel-foreground)' },
  '.cm-panels-top': { borderBottom: '1px solid var(--crubel-border)' },
  '.cm-search-custom': {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '6px',
    padding: '6px 12px',
    fontFamily: 'var(--font-sans)',
    fontSize: code,
  },
  '.cm-search-input': {
    ...control,
    width: '220px',
    padding: '3px 8px',
    backgroundColor: 'var(--crubel-surface)',
    color: 'var(--crubel-foreground)',
    outline: 'none',
  },
  '.cm-search-input:focus': { borderColor: 'var(--crubel-primary)' },
  '.cm-search-nav-btn, .cm-search-close-btn': {
    display: 'inline-flex',
    padding: '5px',
    borderRadius: '6px',
    color: 'var(--crubel-text-secondary)',
  },
  '.cm-search-nav-btn': { ...control, backgroundColor: 'var(--crubel-surface-raised)' },
  '.cm-search-nav-btn:hover, .cm-search-close-btn:hover, .cm-search-opt:hover': {
    backgroundColor: 'var(--crubel-surface-hover)',
    color: 'var(--crubel-foreground)',
  },
  '.cm-search-count': { minWidth: '4em', fontSize: smaller, color: 'var(--crubel-text-secondary)' },
  '.cm-search-count--none': { color: 'var(--crubel-danger)' },
  '.cm-search-sep': { width: '1px', height: '18px', backgroundColor: 'var(--crubel-border)' },
  '.cm-search-opt': {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '4px',
    padding: '2px 6px',
    borderRadius: '6px',
    color: 'var(--crubel-text-secondary)',
  },
  '.cm-search-opt input': { accentColor: 'var(--crubel-primary)' },
  '.cm-search-close-btn': { marginLeft: 'auto' },
});

/** The colours of code are those of the window's theme, so only the editor's own parts depend on it being dark. */
export const themeFor = (isDark: boolean): Extension => [
  EditorView.theme({}, { dark: isDark }),
  syntaxHighlighting(classHighlighter),
];
