/*
 * Turns the source of a Mermaid artifact into a picture with zoom buttons. The frame supplies the
 * text, `renderDiagram` makes markup of it, and `useDrawing` makes a picture of that markup.
 * Failures of the drawing are shown here with their own message, apart from those of reading the
 * file.
 */
import type { Artifact } from '@window/services/artifacts';
import { useCallback } from 'react';
import { PreviewFrame } from '../frame/PreviewFrame';
import { PreviewWait } from '../frame/PreviewWait';
import { useTextContent } from '../frame/useTextContent';
import { PictureView } from '../picture/PictureView';
import { useDrawing } from '../picture/useDrawing';
import type { PreviewProps } from '../types';
import { renderDiagram, sheetColour } from './diagrams';

export default function MermaidRenderer({ artifact }: PreviewProps) {
  const file = useTextContent(artifact);
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {({ text }) => <Diagram artifact={artifact} source={text} />}
    </PreviewFrame>
  );
}

function Diagram({ artifact: { id, title }, source }: { artifact: Artifact; source: string }) {
  // Changes only with the artifact or its text, so that an ordinary render does not count as a new
  // drawing to load.
  const draw = useCallback(() => renderDiagram(id, source), [id, source]);
  const { data: picture, error } = useDrawing(draw);
  if (error !== null) {
    return (
      <div className="h-full overflow-auto p-4 text-danger">
        <div className="mb-2 font-medium">Mermaid render error</div>
        <pre className="font-mono text-small whitespace-pre-wrap">{error || 'Failed to render diagram'}</pre>
      </div>
    );
  }
  // `sheetColour` is read only once there is a picture. By then the renderer has been set up, so
  // the sheet matches the theme of the lines.
  return picture ? (
    <PictureView picture={picture} title={title} zoom="buttons" background={sheetColour()} />
  ) : (
    <PreviewWait />
  );
}
