import { buildMediaMentionSegments, type MediaMentionLabel } from '@window/services/cowork/payload';
import { classNames } from '@window/widgets';
import { type ComponentProps, type RefObject, useLayoutEffect, useRef } from 'react';

interface PromptTextAreaProps extends ComponentProps<'textarea'> {
  ref: RefObject<HTMLTextAreaElement | null>;
  value: string;
  labels: readonly MediaMentionLabel[];
}

// Shared by the text area and the layer below it, which must wrap lines in the same places.
const TEXT =
  'col-start-1 row-start-1 w-full px-3 whitespace-pre-wrap [overflow-wrap:anywhere] [scrollbar-gutter:stable]';

/** A text area that grows with its text, over a layer that marks the mentioned pictures and recordings. */
export function PromptTextArea({ ref, value, labels, className, ...rest }: PromptTextAreaProps) {
  const layer = useRef<HTMLDivElement>(null);
  const segments = labels.length > 0 ? buildMediaMentionSegments(value, labels) : [];
  const hasMentions = segments.some(({ kind }) => kind === 'mention');

  const followScroll = () => {
    if (layer.current && ref.current) layer.current.scrollTop = ref.current.scrollTop;
  };
  useLayoutEffect(followScroll);

  return (
    <div className="grid pt-3">
      {hasMentions && (
        <div
          ref={layer}
          aria-hidden="true"
          className={classNames(TEXT, className, 'pointer-events-none overflow-hidden text-transparent')}
        >
          {segments.map((segment, index) =>
            segment.kind === 'mention' ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text have no identity but their place
              <mark key={index} className="rounded-sm bg-primary/15 text-transparent">
                {segment.text}
              </mark>
            ) : (
              segment.text
            ),
          )}
          {'\u200b'}
        </div>
      )}
      <textarea
        {...rest}
        ref={ref}
        value={value}
        onScroll={followScroll}
        className={classNames(
          TEXT,
          className,
          'field-sizing-content resize-none bg-transparent caret-text-primary outline-none placeholder:text-text-muted',
        )}
      />
    </div>
  );
}
