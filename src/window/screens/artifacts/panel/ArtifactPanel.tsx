/*
 * Draws the panel of one session from the store: a bar of tabs, the special tabs and the previews.
 * Stored preview tabs are joined with their artifacts, and the one with the active id decides what
 * shows; without it the preview area is hidden. Special tabs stay mounted and are only hidden,
 * while of the previews just the few seen last are kept. An expanded panel that is wide enough
 * also lists the files beside the preview.
 */
import type { Artifact } from '@window/services/artifacts';
import { type ArtifactPreviewTab, getShownSpecialTab } from '@window/state/artifact';
import { useAppSelector } from '@window/state/store';
import { classNames } from '@window/widgets';
import { useMemo, useState } from 'react';
import { FileDirectoryView } from '../files/FileDirectoryView';
import { NO_ARTIFACTS } from '../noArtifacts';
import { SPECIAL_TABS } from '../specialTabs';
import { openPreview } from './openPreview';
import { PanelTabs } from './PanelTabs';
import { PreviewTab } from './PreviewTab';
import { ResizeHandle } from './ResizeHandle';

/**
 * The width and the expanded state are the caller's; the panel only reads them and reports a wish
 * through onExpand.
 */
export interface ArtifactPanelProps {
  sessionId: string;
  width: number;
  maxWidth: number;
  /** It lies over the conversation, so its width can't be changed. */
  isOver: boolean;
  isExpanded: boolean;
  onExpand(): void;
}

/** A preview tab with what it shows. */
export interface OpenArtifact {
  tab: ArtifactPreviewTab;
  artifact: Artifact;
}

/** An enlarged panel of this width has room for the list of files. */
const LIST_BESIDE_PREVIEW_FROM = 900;

/**
 * One shared list, because a new one in each render would make the memo of the previews useless.
 */
const NO_TABS: readonly ArtifactPreviewTab[] = [];

/** What the agent made in a session: its results in tabs, and the special tabs. */
export function ArtifactPanel({ sessionId, width, maxWidth, isOver, isExpanded, onExpand }: ArtifactPanelProps) {
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[sessionId]) ?? NO_ARTIFACTS;
  const tabs = useAppSelector(({ artifact }) => artifact.previewTabsBySession[sessionId]) ?? NO_TABS;
  const activeTabId = useAppSelector(({ artifact }) => artifact.activePreviewTabIdBySession[sessionId]);
  const shownSpecialTab = useAppSelector(({ artifact }) => getShownSpecialTab(artifact, sessionId));
  const openSpecialTabs = useAppSelector(({ artifact }) => artifact.specialTabsBySession[sessionId]);

  // A tab whose artifact isn't in the list is left out, so the bar and the previews never get a
  // tab without content. The memo also keeps the pairs the same objects until tabs or artifacts
  // change.
  const previews = useMemo(
    () =>
      tabs.flatMap((tab): OpenArtifact[] => {
        const artifact = artifacts.find(({ id }) => id === tab.artifactId);
        return artifact ? [{ tab, artifact }] : [];
      }),
    [tabs, artifacts],
  );
  // Undefined when no tab has the active id or its artifact is missing. The bar then marks the
  // special tab as shown.
  const active = previews.find(({ tab }) => tab.id === activeTabId);
  const readyTabs = useReadyTabs(active?.tab.id);
  const selectedId = useAppSelector(({ artifact }) => artifact.selectedArtifactId);
  // Filtering SPECIAL_TABS keeps its order, whatever the order of opening. The shown tab is
  // included even if it isn't among the open ones, which may be undefined for a session.
  const specialTabs = SPECIAL_TABS.filter(({ key }) => key === shownSpecialTab || openSpecialTabs?.includes(key));
  return (
    <section
      data-artifact-panel
      className={classNames('relative flex h-full flex-col bg-background', !isOver && 'border-l')}
    >
      {!isOver && <ResizeHandle sessionId={sessionId} width={width} maxWidth={maxWidth} />}
      <PanelTabs
        sessionId={sessionId}
        previews={previews}
        specialTabs={specialTabs}
        shown={active?.tab.id ?? shownSpecialTab}
        isExpanded={isExpanded}
        onExpand={onExpand}
      />
      {specialTabs.map(({ key, Content }) => (
        <div key={key} role="tabpanel" hidden={key !== shownSpecialTab} className="min-h-0 flex-1">
          <Content sessionId={sessionId} />
        </div>
      ))}
      <div className={classNames('flex min-h-0 flex-1', !active && 'hidden')}>
        {isExpanded && width >= LIST_BESIDE_PREVIEW_FROM && artifacts.length > 1 && (
          <div className="w-60 shrink-0 border-r">
            <FileDirectoryView artifacts={artifacts} selectedId={selectedId} onSelect={openPreview} compact />
          </div>
        )}
        <div className="relative min-w-0 flex-1">
          {previews.map(preview => {
            // Comparing objects is enough, since active was taken from this same array.
            const isShown = preview === active;
            return (
              readyTabs.includes(preview.tab.id) && (
                <div
                  key={preview.tab.id}
                  inert={!isShown}
                  // Keeps its layout and the places it was scrolled to, at no cost.
                  className={classNames('absolute inset-0', !isShown && 'invisible [content-visibility:hidden]')}
                >
                  <PreviewTab {...preview} />
                </div>
              )
            );
          })}
        </div>
      </div>
    </section>
  );
}

/** How many of the tabs seen last stay ready, so that one can go back and forth between them. */
const READY_TABS = 3;

/**
 * Returns the ids of the tabs to keep mounted, the newest first. With a, b, c ready, opening d
 * gives d, a, b, and c is unmounted; going back to b gives b, d, a. Without an active preview the
 * list stays as it is, so the previews survive a visit to a special tab.
 */
function useReadyTabs(activeId: string | undefined): readonly string[] {
  const [ready, setReady] = useState<readonly string[]>([]);
  // State is set during the render, so React draws again at once with the new list, before the
  // children. The check on the first id ends this: after the update it equals activeId.
  if (activeId && ready[0] !== activeId) {
    setReady([activeId, ...ready.filter(id => id !== activeId)].slice(0, READY_TABS));
  }
  return ready;
}
