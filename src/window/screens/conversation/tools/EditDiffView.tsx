import { classNames } from '@window/widgets';
import { useMemo } from 'react';
import type { EditDiff } from './editDiffs';
import { computeDiffLines, type DiffLine } from './lineDiff';

const LOOKS: Record<DiffLine['type'], { line?: string; sign: string }> = {
  context: { sign: ' ' },
  added: { line: 'bg-success/12', sign: '+' },
  removed: { line: 'bg-danger/12', sign: '-' },
};

/** More lines would only slow the page down. */
const SHOWN_LINES = 500;

export function EditDiffView({ diff: { filePath, oldStr, newStr } }: { diff: EditDiff }) {
  const lines = useMemo(() => computeDiffLines(oldStr, newStr), [oldStr, newStr]);
  return (
    <div className="border-b last:border-b-0">
      {filePath && <div className="truncate border-b px-3 py-1.5 font-mono text-small text-text-muted">{filePath}</div>}
      <div className="max-h-96 overflow-auto py-1 font-mono text-small">
        <div className="w-fit min-w-full">
          {lines.slice(0, SHOWN_LINES).map(({ type, text, oldLineNo, newLineNo }) => (
            <div key={`${oldLineNo}:${newLineNo}`} className={classNames('flex whitespace-pre', LOOKS[type].line)}>
              <span className="w-10 shrink-0 pr-2 text-right text-text-muted select-none">
                {newLineNo ?? oldLineNo}
              </span>
              <span className="w-4 shrink-0 text-text-muted select-none">{LOOKS[type].sign}</span>
              <span className="pr-3">{text || ' '}</span>
            </div>
          ))}
          {lines.length > SHOWN_LINES && <div className="px-3 py-1 text-text-muted">…</div>}
        </div>
      </div>
    </div>
  );
}
