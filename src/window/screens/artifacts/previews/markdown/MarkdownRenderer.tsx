/*
 * Shows a Markdown artifact as formatted text inside the shared preview frame. The hook's `file`
 * goes to the frame, which hands the text back through its child function. That text is then drawn
 * in growing portions, while a mouse release in the scrolling area lets the selection hook look at
 * what was marked.
 */
import { CoworkSelectedTextSource } from '@shared/cowork/enums';
import { createMarkdownFileResolver, type LocalPathResolver, MarkdownContent } from '@window/widgets/text';
import { useMemo } from 'react';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useArtifactSelectedTextAction } from '../frame/useArtifactSelectedTextAction';
import { useTextContent } from '../frame/useTextContent';
import type { PreviewProps } from '../types';
import { usePortions } from './usePortions';

export default function MarkdownRenderer({ artifact, selectedTextContext }: PreviewProps) {
  const file = useTextContent(artifact);
  const resolveLocalFilePath = useMemo(() => createMarkdownFileResolver(artifact.filePath), [artifact.filePath]);
  const { actionButton, containerRef, handleMouseUp } = useArtifactSelectedTextAction({
    artifact,
    selectedTextContext,
    sourceType: CoworkSelectedTextSource.ArtifactMarkdown,
  });
  return (
    <PreviewFrame artifact={artifact} file={file} notice={file.data?.notice}>
      {({ text }) =>
        text ? (
          // biome-ignore lint/a11y/noStaticElementInteractions: only looks at what was selected
          <div ref={containerRef} className="relative h-full overflow-auto px-6 py-5" onMouseUp={handleMouseUp}>
            {actionButton}
            <MarkdownText text={text} resolveLocalFilePath={resolveLocalFilePath} />
          </div>
        ) : (
          <PreviewMessage>No content</PreviewMessage>
        )
      }
    </PreviewFrame>
  );
}

/**
 * A component of its own, because the text exists only inside the frame's child function, where no
 * hook may be called. Each new portion also redraws just this part.
 */
function MarkdownText({ text, resolveLocalFilePath }: { text: string; resolveLocalFilePath?: LocalPathResolver }) {
  // With 80,000 characters this is 32,768, then 65,536, then the whole text. Only then are `shown`
  // and `text` equal, which ends `isGrowing`.
  const shown = usePortions(text);
  return (
    <MarkdownContent
      className="mx-auto max-w-[760px]"
      content={shown}
      isGrowing={shown !== text}
      resolveLocalFilePath={resolveLocalFilePath}
      showRevealInFolderAction
      enableLargePreview={false}
    />
  );
}
