/*
 * Shows one artifact under a bar with its name, its folder and the actions that suit it. The bar
 * depends on the artifact: source view, copying, refreshing and opening in the browser each appear
 * only where they apply. The choice between preview and source is kept in the store with the tab,
 * while the zoom controls come up from the preview through a context and live in local state. A
 * file is watched as long as its tab is mounted, and each change refreshes it.
 */
import { ArtifactTypeValue, watchFile } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { ArtifactContentView, artifactSlice } from '@window/state/artifact';
import { store, useAppSelector } from '@window/state/store';
import { IconButton } from '@window/widgets';
import { Code, Copy, ExternalLink, Eye, Globe, Minus, Plus, RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { addSelectedTextSnippetToDraft } from '../../conversation/excerpts/quote';
import { copyArtifact, isCopyableArtifact } from '../actions/copyArtifact';
import { openArtifactOutside } from '../actions/openOutside';
import { refreshArtifact } from '../actions/refreshArtifact';
import { reportArtifactPreviewAction } from '../analytics';
import { openHtmlFileInBrowser } from '../browser/open';
import {
  ArtifactRenderer,
  hasSourceView,
  OfficePreviewActionsContext,
  type OfficePreviewZoomControls,
} from '../previews';
import type { OpenArtifact } from './ArtifactPanel';

/** One result, with a line above it that says what it is and what can be done with it. */
export function PreviewTab({ tab, artifact }: OpenArtifact) {
  const { sessionId, filePath } = artifact;
  const isRemoteManaged = useAppSelector(({ cowork }) => cowork.remoteManaged);
  // Kept until the remote flag changes, so that ArtifactRenderer isn't handed a new object on each
  // render.
  const selectedTextContext = useMemo(
    () => ({ enabled: !isRemoteManaged, onAddSelectedText: addSelectedTextSnippetToDraft }),
    [isRemoteManaged],
  );
  // Without a current session this is empty; it only serves to shorten the folder in the bar.
  const cwd = useAppSelector(({ cowork }) => cowork.currentSession?.cwd ?? '');
  // Lets the file watcher reach the artifact of the latest render. It is set again each time, so a
  // refresh never works on the one from when watching began.
  const latest = useRef(artifact);
  latest.current = artifact;
  // Depends on the path alone: a refresh may bring a new artifact object for the same file, and
  // watching goes on undisturbed. Another path, or closing the tab, ends it. An artifact without a
  // path isn't watched.
  useEffect(() => (filePath ? watchFile(filePath, () => refreshArtifact(latest.current)) : undefined), [filePath]);

  // Null until a preview hands over its controls, and the zoom buttons are drawn only when there
  // are some.
  const [zoom, setZoomControls] = useState<OfficePreviewZoomControls | null>(null);
  // One object for as long as the tab lives. A new one on each render would draw again whatever
  // reads the context, and each new set of controls causes a render here.
  const actions = useMemo(() => ({ setZoomControls }), []);
  const isSource = tab.contentView === ArtifactContentView.Source;
  const toggleSource = () => {
    // The opposite of what is shown now. It is stored under the tab's id, so each tab keeps its
    // own view.
    const contentView = isSource ? ArtifactContentView.Preview : ArtifactContentView.Source;
    store.dispatch(artifactSlice.actions.setPreviewTabContentView({ sessionId, tabId: tab.id, contentView }));
  };
  // For the button only. The watcher calls refreshArtifact directly, so a change on disk doesn't
  // send this report.
  const refresh = () => {
    refreshArtifact(artifact);
    const params = { result: 'success' };
    reportArtifactPreviewAction({ actionType: 'refresh_preview', source: 'artifact_panel', artifact, params });
  };
  return (
    <div role="tabpanel" className="flex h-full flex-col bg-background">
      <div className="flex h-10 shrink-0 items-center gap-0.5 border-b pr-2 pl-4">
        <div title={filePath ?? artifact.url} className="mr-auto flex min-w-0 gap-2 text-small">
          <span className="max-w-full shrink-0 truncate text-text-secondary">
            {artifact.fileName || artifact.title}
          </span>
          <span className="min-w-0 truncate text-text-muted">{folderWithin(cwd, filePath)}</span>
        </div>
        {zoom && <ZoomButtons {...zoom} />}
        {hasSourceView(artifact) && (
          <IconButton label={t(isSource ? 'artifactPreview' : 'artifactSource')} size="small" onClick={toggleSource}>
            {isSource ? <Eye size={15} /> : <Code size={15} />}
          </IconButton>
        )}
        {isCopyableArtifact(artifact) && (
          <IconButton label={t('artifactCopy')} size="small" onClick={() => copyArtifact(artifact)}>
            <Copy size={14} />
          </IconButton>
        )}
        {filePath && (
          <IconButton label={t('artifactRefresh')} size="small" onClick={refresh}>
            <RefreshCw size={14} />
          </IconButton>
        )}
        {filePath && artifact.type === ArtifactTypeValue.Html && (
          <IconButton
            label={t('artifactOpenInBrowserTab')}
            size="small"
            onClick={() => openHtmlFileInBrowser(sessionId, filePath)}
          >
            <Globe size={14} />
          </IconButton>
        )}
        <IconButton label={t('artifactOpenWithApp')} size="small" onClick={() => openArtifactOutside(artifact)}>
          <ExternalLink size={14} />
        </IconButton>
      </div>
      <div className="min-h-0 flex-1">
        <OfficePreviewActionsContext value={actions}>
          <ArtifactRenderer
            artifact={artifact}
            contentView={tab.contentView}
            selectedTextContext={selectedTextContext}
          />
        </OfficePreviewActionsContext>
      </div>
    </div>
  );
}

/** Tells two files of one name apart. */
function folderWithin(workingDirectory: string, filePath = ''): string {
  // Cuts the last separator, of either kind, and the name after it: "/w/docs/a.md" gives
  // "/w/docs". Without a path the result is empty and nothing is shown beside the name.
  const folder = filePath.replace(/[\\/][^\\/]*$/, '');
  if (folder === workingDirectory) return '';
  // The slash in the comparison keeps a mere common beginning from counting: in "/w" the folder
  // "/w/docs" becomes "docs", but "/work/docs" stays whole. The added 1 drops that slash.
  return folder.startsWith(`${workingDirectory}/`) ? folder.slice(workingDirectory.length + 1) : folder;
}

function ZoomButtons(controls: OfficePreviewZoomControls) {
  // A preview may show another number than the factor it works with; without one, the factor
  // itself is shown. A value of 1.25 reads 125%.
  const { zoomFactor, displayZoomFactor = zoomFactor, onZoomIn, onZoomOut, onResetZoom } = controls;
  return (
    <>
      <IconButton label={t('artifactZoomOut')} size="small" onClick={onZoomOut}>
        <Minus size={14} />
      </IconButton>
      <button
        type="button"
        title={t('artifactZoomReset')}
        className="h-7 w-12 rounded-md text-small text-text-secondary tabular-nums hover:bg-surface-hover"
        onClick={onResetZoom}
      >
        {Math.round(displayZoomFactor * 100)}%
      </button>
      <IconButton label={t('artifactZoomIn')} size="small" onClick={onZoomIn}>
        <Plus size={14} />
      </IconButton>
    </>
  );
}
