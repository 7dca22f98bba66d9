import { useContext, useMemo } from 'react';
import { lazyModule } from '../lazyModule';
import { OpenBlock } from '../markdown/openBlock';
import { useLoadedSupport } from './useLoadedSupport';

/** Above this length, growing code has no colours, because each new word would parse all of it again. */
const GROWING_CODE_LIMIT = 20_000;

const LOOK = 'block w-fit min-w-full px-3 py-3 font-mono text-code whitespace-pre';

const useColours = lazyModule(() => import('./colourCode'));

/** Code as text, without an editor. */
export function ColouredCode({ code, lang }: { code: string; lang?: string }) {
  return (
    <pre className="overflow-x-auto">
      {lang ? <CodeOfLanguage code={code} lang={lang} /> : <code className={LOOK}>{code}</code>}
    </pre>
  );
}

function CodeOfLanguage({ code, lang }: { code: string; lang: string }) {
  const colours = useColours();
  const isTooLong = useContext(OpenBlock) && code.length > GROWING_CODE_LIMIT;
  const language = useLoadedSupport(colours?.resolveLanguage(lang))?.language;
  const lines = useMemo(
    () => (isTooLong ? undefined : colours?.colourCode(code, language)),
    [colours, code, language, isTooLong],
  );
  if (!lines) return <code className={LOOK}>{code}</code>;
  return (
    <code className={LOOK}>
      {piecesOf(lines).map((markup, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: code grows at its end
          key={index}
          // biome-ignore lint/security/noDangerouslySetInnerHtml: every piece of the code is escaped
          dangerouslySetInnerHTML={{ __html: markup }}
        />
      ))}
    </code>
  );
}

/** While code grows, only its last piece changes on the page. */
const PIECE_LENGTH = 8;

const piecesOf = (lines: readonly string[]): string[] =>
  Array.from({ length: Math.ceil(lines.length / PIECE_LENGTH) }, (_, index) =>
    lines.slice(index * PIECE_LENGTH, (index + 1) * PIECE_LENGTH).join(''),
  );
