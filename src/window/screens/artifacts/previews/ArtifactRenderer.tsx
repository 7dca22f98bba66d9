import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { ArtifactContentView } from '@window/state/artifact';
import { type ComponentType, lazy, Suspense } from 'react';
import { PreviewErrorBoundary } from './frame/PreviewErrorBoundary';
import { PreviewMessage } from './frame/PreviewFrame';
import { PreviewWait } from './frame/PreviewWait';
import type { PreviewProps } from './types';

/** Each kind is a part of the program of its own, fetched when the first file of that kind is opened. */
const PREVIEWS: Partial<Record<ArtifactTypeValue, ComponentType<PreviewProps>>> = {
  html: lazy(() => import('./html/HtmlRenderer')),
  svg: lazy(() => import('./picture/SvgRenderer')),
  image: lazy(() => import('./picture/ImageRenderer')),
  video: lazy(() => import('./video/VideoRenderer')),
  mermaid: lazy(() => import('./mermaid/MermaidRenderer')),
  markdown: lazy(() => import('./markdown/MarkdownRenderer')),
  text: lazy(() => import('./text/TextRenderer')),
  'local-service': ({ artifact }) => (
    <PreviewMessage>
      <span className="text-small">{artifact.url || artifact.content}</span>
    </PreviewMessage>
  ),
  document: lazy(() => import('./document/DocumentRenderer')),
  code: lazy(() => import('./code/CodeRenderer')),
};
const Source = PREVIEWS.code!;

export interface ArtifactRendererProps extends PreviewProps {
  /** The file as it is meant to look, or its text, where `hasSourceView` says that there is one. */
  contentView?: ArtifactContentView;
}

/** Kinds that are drawn from a text which people may want to read. */
const DRAWN_FROM_TEXT: readonly ArtifactTypeValue[] = [
  ArtifactTypeValue.Html,
  ArtifactTypeValue.Svg,
  ArtifactTypeValue.Mermaid,
  ArtifactTypeValue.Markdown,
];

export const hasSourceView = ({ type }: Artifact): boolean => DRAWN_FROM_TEXT.includes(type);

/** Shows one result, as large as its place allows. Whatever goes wrong in it stays in this place. */
export function ArtifactRenderer({ contentView, ...props }: ArtifactRendererProps) {
  const { artifact } = props;
  const isSource = contentView === ArtifactContentView.Source && hasSourceView(artifact);
  const Preview = isSource ? Source : PREVIEWS[artifact.type];
  if (!Preview) return <PreviewMessage>Unsupported artifact type</PreviewMessage>;
  return (
    // A file found again in a later answer is another artifact, but the reader stays at the same place of it.
    <PreviewErrorBoundary key={`${artifact.filePath ?? artifact.id}:${isSource}`} artifact={artifact}>
      <Suspense fallback={<PreviewWait />}>
        <Preview {...props} />
      </Suspense>
    </PreviewErrorBoundary>
  );
}
