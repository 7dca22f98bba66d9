/*
 * Starts loading a language's support after the component is drawn, unless it is there already,
 * and redraws once it has arrived.
 */
import type { LanguageDescription, LanguageSupport } from '@codemirror/language';
import { useEffect, useReducer } from 'react';

/** The editor's support for a language, as soon as it is loaded. */
export function useLoadedSupport(language: LanguageDescription | undefined): LanguageSupport | undefined {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!language || language.support) return;
    let isGone = false;
    language.load().then(
      () => !isGone && redraw(),
      error => console.warn(`The colours of ${language.name} did not load:`, error),
    );
    return () => {
      // A load that ends after the language changed or the component left must not redraw.
      isGone = true;
    };
  }, [language]);
  return language?.support;
}
