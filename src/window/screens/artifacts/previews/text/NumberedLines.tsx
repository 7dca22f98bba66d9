import { type CSSProperties, memo, useEffect, useMemo, useState } from 'react';
import { whenIdle } from '../frame/pause';

/** Lines that are drawn, and left out of view, together. */
const BLOCK_LENGTH = 200;

interface NumberedLinesProps {
  text: string;
}

/** A text with its line numbers. A long one comes block by block, so that nobody has to wait for its end. */
export function NumberedLines({ text }: NumberedLinesProps) {
  const blocks = useMemo(() => {
    const lines = text.split('\n');
    const count = Math.ceil(lines.length / BLOCK_LENGTH);
    return Array.from({ length: count }, (_, index) => lines.slice(index * BLOCK_LENGTH, (index + 1) * BLOCK_LENGTH));
  }, [text]);
  const shown = useGrowingCount(blocks.length);
  const digits = `${(blocks.length - 1) * BLOCK_LENGTH + blocks.at(-1)!.length}`.length;
  return (
    <div
      className="min-h-full py-3 pr-4 font-mono text-code whitespace-pre-wrap [overflow-wrap:anywhere]"
      style={{ '--gutter': `${digits + 1}ch` } as CSSProperties}
    >
      {blocks.slice(0, shown).map((lines, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a block is its place in the text
        <Block key={index} lines={lines} first={index * BLOCK_LENGTH + 1} />
      ))}
    </div>
  );
}

const Block = memo(function Block({ lines, first }: { lines: readonly string[]; first: number }) {
  return (
    <div className="[content-visibility:auto]" style={{ containIntrinsicSize: `auto ${lines.length * 1.55}em` }}>
      {lines.map((line, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place in the text
          key={index}
          data-line={first + index}
          className="relative min-h-[1.55em] pl-[calc(var(--gutter)+2em)] before:absolute before:left-[1em] before:w-(--gutter) before:text-right before:opacity-50 before:content-[attr(data-line)]"
        >
          {line}
        </div>
      ))}
    </div>
  );
});

/** Reaches a number in steps, between which the browser hears the user and draws. */
function useGrowingCount(total: number): number {
  const [count, setCount] = useState(2);
  const isDone = count >= total;
  useEffect(() => {
    if (isDone) return;
    let isGone = false;
    whenIdle().then(() => isGone || setCount(last => last + 1));
    return () => {
      isGone = true;
    };
  });
  return count;
}
