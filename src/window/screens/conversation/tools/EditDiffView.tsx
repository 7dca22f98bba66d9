/*
 * Shows one replacement in a file as a unified diff, with a sign and a tint for each line. The
 * lines come from comparing the old and new strings, which know nothing of their place in the
 * file. That place is looked up in the tool's result, and without it the column of line numbers is
 * left out.
 */
import { classNames } from '@window/widgets';
import { useMemo } from 'react';
import { type EditDiff, findFirstLine } from './editDiffs';
import { computeDiffLines, type DiffLine } from './lineDiff';

const LOOKS: Record<DiffLine['type'], { line?: string; sign: string }> = {
  context: { sign: ' ' },
  added: { line: 'bg-success/12', sign: '+' },
  removed: { line: 'bg-danger/12', sign: '-' },
};

/** More lines would only slow the page down. */
const SHOWN_LINES = 500;

interface EditDiffViewProps {
  diff: EditDiff;
  /** The tool's result, which tells where in the file the new text is. */
  result: string;
}

export function EditDiffView({ diff: { filePath, oldStr, newStr }, result }: EditDiffViewProps) {
  // The whole diff is computed even when it is long, and the limit applies to the rows drawn.
  // Memoized so that other renders don't repeat it.
  const lines = useMemo(() => computeDiffLines(oldStr, newStr), [oldStr, newStr]);
  const firstLine = useMemo(() => findFirstLine(result, newStr), [result, newStr]);
  return (
    <div className="border-b last:border-b-0">
      {filePath && <div className="truncate border-b px-3 py-1.5 font-mono text-small text-text-muted">{filePath}</div>}
      <div className="max-h-96 overflow-auto py-1 font-mono text-small">
        <div className="w-fit min-w-full">
          {lines.slice(0, SHOWN_LINES).map(({ type, text, oldLineNo, newLineNo }) => (
            <div key={`${oldLineNo}:${newLineNo}`} className={classNames('flex whitespace-pre', LOOKS[type].line)}>
              {firstLine !== undefined && (
                <span className="w-10 shrink-0 pr-2 text-right text-text-muted select-none">
                  {newLineNo && newLineNo + firstLine - 1}
                </span>
              )}
              <span className="w-4 shrink-0 text-center text-text-muted select-none">{LOOKS[type].sign}</span>
              <span className="pr-3">{text || ' '}</span>
            </div>
          ))}
          {lines.length > SHOWN_LINES && <div className="px-3 py-1 text-text-muted">…</div>}
        </div>
      </div>
    </div>
  );
}
