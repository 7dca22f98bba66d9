import { HASH_NAVIGATION_SCRIPT } from '@shared/artifacts/hashNavigation';
import { useMemo } from 'react';
import { PreviewMessage } from '../frame/PreviewFrame';
import type { PreviewProps } from '../types';
import { FileBasedHtmlRenderer } from './FileBasedHtmlRenderer';

export default function HtmlRenderer({ artifact }: PreviewProps) {
  return artifact.filePath ? <FileBasedHtmlRenderer artifact={artifact} /> : <InlineHtmlRenderer artifact={artifact} />;
}

/** A page that is only a text. It has no scripts of its own: the policy of the window holds for it, too. */
function InlineHtmlRenderer({ artifact: { content, title } }: PreviewProps) {
  const page = useMemo(() => injectHashNavInterceptor(content), [content]);
  if (!content) return <PreviewMessage>Loading...</PreviewMessage>;
  return <iframe srcDoc={page} title={title} sandbox="allow-scripts" className="size-full border-0 bg-white" />;
}

const injectHashNavInterceptor = (html: string) => `${html}<script>${HASH_NAVIGATION_SCRIPT}</script>`;
