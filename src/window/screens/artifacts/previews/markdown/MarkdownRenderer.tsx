import { CoworkSelectedTextSource } from '@shared/cowork/enums';
import { createMarkdownFileResolver, MarkdownContent } from '@window/widgets/text';
import { useMemo } from 'react';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useArtifactSelectedTextAction } from '../frame/useArtifactSelectedTextAction';
import { useTextContent } from '../frame/useTextContent';
import type { PreviewProps } from '../types';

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
            <MarkdownContent
              className="mx-auto max-w-[760px]"
              content={text}
              resolveLocalFilePath={resolveLocalFilePath}
              showRevealInFolderAction
              enableLargePreview={false}
            />
          </div>
        ) : (
          <PreviewMessage>No content</PreviewMessage>
        )
      }
    </PreviewFrame>
  );
}
