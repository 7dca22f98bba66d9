import { LanguageDescription, LanguageSupport, StreamLanguage } from '@codemirror/language';
import { languages } from '@codemirror/language-data';

/** Common names in code fences for which the catalogue uses other names. */
const LANGUAGE_ALIAS_MAP: Record<string, string> = {
  bat: 'powershell',
  cmd: 'powershell',
  console: 'shell',
  docker: 'dockerfile',
  golang: 'go',
  jsonc: 'json',
  mdx: 'markdown',
  plist: 'xml',
  postgres: 'postgresql',
  ps: 'powershell',
  py3: 'python',
  react: 'jsx',
  svg: 'xml',
  svelte: 'html',
};

/** The catalogue would take some of these for LaTeX. */
export const isPlainText = (name: string) => /^(?:text|txt|plain|plaintext|output|log)?$/i.test(name);

const DIFF_LINES: Record<string, string> = { '+': 'inserted', '-': 'deleted', '@': 'meta' };

/** Replaces the catalogue's version, which marks trailing blanks as errors. */
const diff = LanguageDescription.of({
  name: 'diff',
  alias: ['patch'],
  support: new LanguageSupport(
    StreamLanguage.define({
      token(line) {
        const sign = line.next() ?? '';
        line.skipToEnd();
        return DIFF_LINES[sign] ?? null;
      },
    }),
  ),
});

/** The editor's entry for a language by any of its names, or by the ending of its files. */
export function resolveLanguage(name: string): LanguageDescription | undefined {
  if (isPlainText(name)) return undefined;
  const lower = name.toLowerCase();
  const alias = Object.hasOwn(LANGUAGE_ALIAS_MAP, lower) ? LANGUAGE_ALIAS_MAP[lower]! : lower;
  const catalogue = [diff, ...languages];
  const find = (wanted: string) => LanguageDescription.matchLanguageName(catalogue, wanted, true);
  return find(alias) ?? find(lower) ?? LanguageDescription.matchFilename(catalogue, `file.${lower}`) ?? undefined;
}
