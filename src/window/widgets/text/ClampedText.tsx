import { useEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { Tooltip, TooltipAlign, TooltipPosition } from '../floating/Tooltip';

/** A text of at most two lines. A longer one shows whole while the pointer rests on it. */
export function ClampedText({ text, className }: { text: string; className?: string }) {
  const paragraph = useRef<HTMLParagraphElement>(null);
  const [isClamped, setIsClamped] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another height
  useEffect(() => {
    const measure = () => {
      const { scrollHeight = 0, clientHeight = 0 } = paragraph.current ?? {};
      setIsClamped(scrollHeight > clientHeight + 1);
    };
    measure();
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  }, [text]);

  return (
    <Tooltip
      content={text}
      disabled={!isClamped}
      position={TooltipPosition.Top}
      align={TooltipAlign.Start}
      maxWidth="24rem"
      multiline
      className="w-full"
    >
      <p ref={paragraph} className={classNames('line-clamp-2 w-full wrap-anywhere', className)}>
        {text}
      </p>
    </Tooltip>
  );
}
