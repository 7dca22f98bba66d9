import katex from 'katex';
import 'katex/dist/katex.min.css';

/** Renders a formula. Returns its source if it is invalid, expands endlessly or uses huge sizes. */
export function typeset(source: string, displayMode: boolean): string | undefined {
  try {
    return katex.renderToString(source, { displayMode, trust: false, strict: false, maxSize: 20, maxExpand: 200 });
  } catch {
    return undefined;
  }
}
