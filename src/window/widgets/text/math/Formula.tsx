/*
 * Shows a formula as typeset markup, or its source as code while there is no markup: before the
 * typesetter has arrived, and for a source that it returns undefined for.
 */
import { useMemo } from 'react';
import { lazyModule } from '../lazyModule';

const useTypeset = lazyModule(() => import('./typeset'));

export function Formula({ source, isBlock }: { source: string; isBlock: boolean }) {
  const typesetting = useTypeset();
  const markup = useMemo(() => typesetting?.typeset(source, isBlock), [typesetting, source, isBlock]);
  if (markup === undefined) return <code className="font-mono text-code break-words">{source}</code>;
  return (
    <span
      className={isBlock ? 'block overflow-x-auto overflow-y-hidden py-1' : undefined}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: made by the typesetter, which escapes what it is given
      dangerouslySetInnerHTML={{ __html: markup }}
    />
  );
}
