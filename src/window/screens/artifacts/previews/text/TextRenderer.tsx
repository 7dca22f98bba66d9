/*
 * Shows a text artifact as numbered lines or, where it reads as comma-separated data, as a table
 * on request. The frame loads the content, and only a text that is not empty reaches `TextView`;
 * an empty one gets a message instead. `TextView` holds the choice between the two views and the
 * one scrolling box they share, from which selected text is picked up.
 */
import { CoworkSelectedTextSource } from '@shared/cowork/enums';
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { useIsDark } from '@window/widgets/text';
import { useMemo, useState } from 'react';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useArtifactSelectedTextAction } from '../frame/useArtifactSelectedTextAction';
import { useTextContent } from '../frame/useTextContent';
import type { PreviewProps } from '../types';
import { CsvTable } from './CsvTable';
import { detectCsv } from './csv';
import { NumberedLines } from './NumberedLines';

const COLOURS = {
  dark: { backgroundColor: '#282c34', color: '#abb2bf' },
  light: { backgroundColor: '#f0f2f5', color: '#383a42' },
};

export default function TextRenderer(props: PreviewProps) {
  const file = useTextContent(props.artifact);
  return (
    <PreviewFrame artifact={props.artifact} file={file} notice={file.data?.notice}>
      {({ text }) => (text ? <TextView {...props} text={text} /> : <PreviewMessage>No content</PreviewMessage>)}
    </PreviewFrame>
  );
}

function TextView({ artifact, selectedTextContext, text }: PreviewProps & { text: string }) {
  const [isTable, setTable] = useState(false);
  const isCsv = useMemo(() => detectCsv(text, artifact.fileName), [text, artifact.fileName]);
  const colours = COLOURS[useIsDark() ? 'dark' : 'light'];
  // `isTable` outlives a change of the text. If the new content is no table, the lines come back
  // although the state is still true, and the table returns once the text is one again.
  const showsTable = isCsv && isTable;
  // The table gets no context, which turns the offer to add selected text off there; the hook
  // itself has to run in both views.
  const { actionButton, containerRef, handleMouseUp } = useArtifactSelectedTextAction({
    artifact,
    selectedTextContext: showsTable ? undefined : selectedTextContext,
    sourceType: CoworkSelectedTextSource.ArtifactText,
  });
  return (
    <div className="flex h-full flex-col">
      {isCsv && (
        <div className="flex shrink-0 justify-end border-b px-2 py-1">
          <Button
            look="quiet"
            size="small"
            aria-pressed={showsTable}
            className={showsTable ? 'bg-surface-hover text-primary' : ''}
            onClick={() => setTable(!isTable)}
          >
            {showsTable ? t('artifactTextView') : t('artifactTableView')}
          </Button>
        </div>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only looks at what was selected */}
      <div
        ref={containerRef}
        className="relative min-h-0 flex-1 overflow-auto"
        style={showsTable ? undefined : colours}
        onMouseUp={handleMouseUp}
      >
        {actionButton}
        {showsTable ? <CsvTable text={text} headerStyle={colours} /> : <NumberedLines text={text} />}
      </div>
    </div>
  );
}
