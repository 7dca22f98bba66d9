import { useContext, useMemo } from 'react';
import { lazyModule } from '../lazyModule';
import { OpenBlock } from '../markdown/openBlock';
import { useLoadedSupport } from './useLoadedSupport';

/** While code of more characters still grows it has no colours: each new word would read all of it again. */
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
  const language = useLoadedSupport(colours?.findLanguage(lang))?.language;
  const markup = useMemo(
    () => (isTooLong ? undefined : colours?.colourCode(code, language)),
    [colours, code, language, isTooLong],
  );
  if (markup === undefined) return <code className={LOOK}>{code}</code>;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: every piece of the code is escaped
  return <code className={LOOK} dangerouslySetInnerHTML={{ __html: markup }} />;
}
