import { t } from '@window/services/i18n';
import type { Components } from 'hast-util-to-jsx-runtime';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { Button } from '../controls/Button';
import { FoldedText } from './FoldedText';
import { shouldUseLargeMarkdownPreview } from './largeText';
import type { LocalPathResolver } from './links/localPaths';
import { createMarkdownComponents, type MarkdownSpacing } from './markdown/components';
import { OpenBlock } from './markdown/openBlock';
import type { ImageClickHandler } from './markdown/Picture';
import {
  hasReferences,
  type MarkdownBlock,
  type ParsedMarkdown,
  parseMarkdown,
  parseWithReferences,
} from './markdown/parse';
import { toElements } from './markdown/toElements';
import { usePacedText } from './usePacedText';
import { useRuns } from './useRuns';

interface MarkdownContentProps {
  content: string;
  className?: string;
  spacing?: MarkdownSpacing;
  resolveLocalFilePath?: LocalPathResolver;
  /** Offers to show linked files in their folder. */
  showRevealInFolderAction?: boolean;
  /** Texts beyond a certain size are folded at first. */
  enableLargePreview?: boolean;
  onImageClick?: ImageClickHandler;
  /** More text will follow. */
  isGrowing?: boolean;
}

/** A markdown text as it is read. */
export const MarkdownContent = memo(function MarkdownContent({
  content,
  className = '',
  spacing = 'normal',
  enableLargePreview = true,
  isGrowing = false,
  ...links
}: MarkdownContentProps) {
  // A text that was read while it grew stays unfolded.
  const [isExpanded, setExpanded] = useState(isGrowing);
  const text = usePacedText(content, isGrowing);
  const isLarge = enableLargePreview && shouldUseLargeMarkdownPreview(text);
  const look = spacing === 'compact' ? 'text-markdown-body-compact' : 'text-markdown-body';

  return (
    <div className={classNames('markdown-content min-w-0 [overflow-wrap:anywhere]', look, className)}>
      {isLarge && !isExpanded ? (
        <FoldedText content={text} onExpand={() => setExpanded(true)} />
      ) : (
        <>
          {isLarge && !isGrowing && (
            <div className="flex justify-end">
              <Button look="quiet" size="small" onClick={() => setExpanded(false)}>
                {t('collapse')}
              </Button>
            </div>
          )}
          <MarkdownBlocks content={text} isGrowing={isGrowing} spacing={spacing} {...links} />
        </>
      )}
    </div>
  );
});

const MarkdownBlocks = memo(function MarkdownBlocks({
  content,
  isGrowing = false,
  spacing,
  resolveLocalFilePath,
  showRevealInFolderAction = false,
  onImageClick,
}: MarkdownContentProps & { spacing: MarkdownSpacing }) {
  const parsed = useRef<ParsedMarkdown>(undefined);
  const { blocks } = useMemo(() => {
    parsed.current =
      !isGrowing && hasReferences(content) ? parseWithReferences(content) : parseMarkdown(content, parsed.current);
    return parsed.current;
  }, [content, isGrowing]);
  const components = useMemo(
    () => createMarkdownComponents(resolveLocalFilePath, showRevealInFolderAction, onImageClick, spacing),
    [resolveLocalFilePath, showRevealInFolderAction, onImageClick, spacing],
  );
  const runs = useRuns(blocks, RUN_LENGTH);
  const settled = useSettledCount(runs.length);
  return runs.map((run, index) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
      key={index}
      className={classNames(
        index > 0 && gapBetween(runs[index - 1]!.at(-1)!, run[0]!, spacing),
        index < settled ? SETTLED : UNSETTLED,
      )}
    >
      <BlockRun blocks={run} components={components} isOpen={isGrowing && index === runs.length - 1} />
    </div>
  ));
});

/** Blocks are grouped into runs of this length. A complete run is not rendered or laid out again. */
const RUN_LENGTH = 16;

/**
 * Once laid out, a run keeps its size, so the browser can skip it while it is out of view. Margins stay inside the run;
 * otherwise the text below would move when `content-visibility` is applied.
 */
const UNSETTLED = 'flow-root [contain-intrinsic-size:auto_800px] [&>:first-child]:mt-0 [&>:last-child]:mb-0';
const SETTLED = `${UNSETTLED} [content-visibility:auto] [overflow-clip-margin:4px]`;

/** Number of complete runs that have been painted. The last run never counts, as it may still grow. */
function useSettledCount(length: number): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const timer = setTimeout(() => setCount(length - 1), 100);
    return () => clearTimeout(timer);
  }, [length]);
  return count;
}

/** Replaces the margin between the last block of one run and the first of the next. */
function gapBetween(last: MarkdownBlock, first: MarkdownBlock, spacing: MarkdownSpacing): string {
  const isWide = typeOf(first) === 'heading' || [last, first].some(block => typeOf(block) === 'thematicBreak');
  return { normal: isWide ? 'mt-6' : 'mt-3', compact: isWide ? 'mt-3' : 'mt-1.5' }[spacing];
}

const typeOf = ({ nodes: [node] }: MarkdownBlock) => node?.type;

interface BlockRunProps {
  blocks: readonly MarkdownBlock[];
  components: Partial<Components>;
  /** The last block may still grow. */
  isOpen: boolean;
}

const BlockRun = memo(function BlockRun({ blocks, components, isOpen }: BlockRunProps) {
  return blocks.map((block, index) => (
    <Block
      // biome-ignore lint/suspicious/noArrayIndexKey: see above
      key={index}
      block={block}
      components={components}
      isOpen={isOpen && index === blocks.length - 1}
    />
  ));
});

interface BlockProps {
  block: MarkdownBlock;
  components: Partial<Components>;
  isOpen: boolean;
}

/** Only the block that still grows is rendered again. */
const Block = memo(function Block({ block, components, isOpen }: BlockProps) {
  return <OpenBlock value={isOpen}>{toElements(block.nodes, components)}</OpenBlock>;
});
