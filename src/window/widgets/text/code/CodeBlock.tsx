/*
 * Draws the code found in a message. CodeBlock reads the plain text of its node and decides by the
 * ending whether it is a span within a line or goes to FencedCode, which puts a bar with the
 * language, copy and fullscreen buttons above it. The body is coloured text, or a DiffView when
 * the code parses as a diff. The coloured text also stands in while DiffView loads.
 */
import { t } from '@window/services/i18n';
import type { Element } from 'hast';
import { Maximize2 } from 'lucide-react';
import { type ComponentProps, lazy, Suspense, useContext, useState } from 'react';
import { IconButton } from '../../controls/IconButton';
import { MessageCopyButton } from '../MessageCopyButton';
import { OpenBlock } from '../markdown/openBlock';
import { plainTextOf } from '../markdown/toElements';
import { reportConversationBlockAction } from '../reportBlockAction';
import { ColouredCode } from './ColouredCode';
import { parseDiff } from './parseDiff';

/**
 * Fetched when first drawn, so a block that is neither a diff nor opened in fullscreen does
 * without both modules.
 */
const CodeFullscreenModal = lazy(() => import('./editor/CodeFullscreenModal'));
const DiffView = lazy(() => import('./editor/DiffView'));

/** A code span within a line, or a block of its own. */
export function CodeBlock({ node, className = '' }: ComponentProps<'code'> & { node?: Element }) {
  const text = plainTextOf(node);
  // A block ends with a line break, or has no code yet.
  if (text && !text.endsWith('\n')) {
    return (
      <code className="rounded bg-surface-hover px-1 py-0.5 font-mono text-[0.9em] [overflow-wrap:anywhere]">
        {text}
      </code>
    );
  }
  // The slice drops the closing line break, which would show as an empty last line; an empty text
  // stays empty. A class of "language-ts" gives the lang "ts", and no such class gives undefined.
  return <FencedCode code={text.slice(0, -1)} lang={/language-(\S+)/.exec(className)?.[1]} />;
}

const reportAction = (actionType: string, params: Record<string, string> = {}) =>
  reportConversationBlockAction(actionType, 'code', params);

function FencedCode({ code, lang }: { code: string; lang?: string }) {
  const [isFullscreen, setFullscreen] = useState(false);
  const isGrowing = useContext(OpenBlock);
  // Growing code is not parsed, since half a diff could change its look with each new word. A
  // block without a language is tried as a diff too, while one marked "ts" is not.
  const diff = isGrowing || (lang && !/^(?:diff|patch)$/i.test(lang)) ? undefined : parseDiff(code);
  const plain = <ColouredCode code={code} lang={lang} />;

  return (
    <div
      className="group/code my-3 overflow-hidden rounded-lg border bg-surface [content-visibility:auto] first:mt-0 last:mb-0"
      style={{ containIntrinsicSize: `auto ${heightOf(code)}` }}
    >
      <div className="flex h-8 items-center gap-0.5 border-b pr-1 pl-3 text-small text-text-muted">
        <span className="min-w-0 flex-1 truncate">{lang ?? ''}</span>
        <MessageCopyButton content={code} onCopy={result => reportAction('code_copy', { source: 'block', result })} />
        <IconButton
          label={t('codeBlockFullscreen')}
          size="small"
          onClick={() => {
            reportAction('code_fullscreen');
            setFullscreen(true);
          }}
        >
          <Maximize2 aria-hidden="true" className="size-3.5" />
        </IconButton>
      </div>
      {diff ? (
        <Suspense fallback={plain}>
          <DiffView {...diff} />
        </Suspense>
      ) : (
        plain
      )}
      {isFullscreen && (
        <Suspense>
          <CodeFullscreenModal code={code} lang={lang} onAction={reportAction} onClose={() => setFullscreen(false)} />
        </Suspense>
      )}
    </div>
  );
}

/** Estimated height, so that nothing jumps when the block is drawn. */
function heightOf(code: string): string {
  const lines = code.split('\n').length;
  // "a\nb" counts as two lines, so 2 * 1.55 font sizes plus the fixed part. The 1.55 is also the
  // line height in baseTheme, and long lines need no extra as ColouredCode does not wrap.
  return `calc(${lines} * 1.55 * var(--crubel-code-font-size) + 56px)`;
}
