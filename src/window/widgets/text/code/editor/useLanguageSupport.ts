/*
 * Looks up a language by name and leaves its loading to useLoadedSupport, which gets undefined
 * without a name.
 */
import type { LanguageSupport } from '@codemirror/language';
import { resolveLanguage } from '../codeLanguages';
import { useLoadedSupport } from '../useLoadedSupport';

export const useLanguageSupport = (name?: string): LanguageSupport | undefined =>
  useLoadedSupport(name ? resolveLanguage(name) : undefined);
