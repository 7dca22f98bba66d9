import { LanguageDescription, LanguageSupport, StreamLanguage } from '@codemirror/language';
import { languages } from '@codemirror/language-data';

/** What people write after the opening of a code block, where the catalogue knows another name. */
const LANGUAGE_ALIAS_MAP: Record<string, string> = {
  bat: 'powershell',
  cjs: 'javascript',
  console: 'shell',
  golang: 'go',
  htm: 'html',
  jsonc: 'json',
  json5: 'json',
  mjs: 'javascript',
  node: 'javascript',
  objc: 'objective-c',
  plist: 'xml',
  py3: 'python',
  python3: 'python',
  react: 'jsx',
  'shell-session': 'shell',
  svg: 'xml',
  vue: 'vue',
  zsh: 'shell',
};

const DIFF_LINES: Record<string, string> = { '+': 'inserted', '-': 'deleted', '@': 'meta' };

/** That of the catalogue marks blanks at the end of a line as errors. */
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

/** The editor's entry for a language by any of its names. */
export function resolveLanguage(name: string): LanguageDescription | undefined {
  const lower = name.toLowerCase();
  const alias = Object.hasOwn(LANGUAGE_ALIAS_MAP, lower) ? LANGUAGE_ALIAS_MAP[lower]! : lower;
  const find = (wanted: string) =>
    LanguageDescription.matchLanguageName([diff, ...languages], wanted, true) ?? undefined;
  return find(alias) ?? (alias === lower ? undefined : find(lower));
}
