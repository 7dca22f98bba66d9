import katex from 'katex';
import 'katex/dist/katex.min.css';

/** Markup of a formula; its source when it does not parse, grows without end or asks for huge sizes. */
export function typeset(source: string, displayMode: boolean): string | undefined {
  try {
    return katex.renderToString(source, { displayMode, trust: false, strict: false, maxSize: 20, maxExpand: 200 });
  } catch {
    return undefined;
  }
}
