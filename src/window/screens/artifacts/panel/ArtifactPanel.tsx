import type { Artifact } from '@window/services/artifacts';
import { type ArtifactPreviewTab, getShownSpecialTab } from '@window/state/artifact';
import { useAppSelector } from '@window/state/store';
import { classNames } from '@window/widgets';
import { useMemo } from 'react';
import { NO_ARTIFACTS } from '../noArtifacts';
import { SPECIAL_TABS } from '../specialTabs';
import { PanelTabs } from './PanelTabs';
import { PreviewTab } from './PreviewTab';
import { ResizeHandle } from './ResizeHandle';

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

const NO_TABS: readonly ArtifactPreviewTab[] = [];

/** What the agent made in a session: its results in tabs, and the special tabs. */
export function ArtifactPanel({ sessionId, width, maxWidth, isOver, isExpanded, onExpand }: ArtifactPanelProps) {
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[sessionId]) ?? NO_ARTIFACTS;
  const tabs = useAppSelector(({ artifact }) => artifact.previewTabsBySession[sessionId]) ?? NO_TABS;
  const activeTabId = useAppSelector(({ artifact }) => artifact.activePreviewTabIdBySession[sessionId]);
  const shownSpecialTab = useAppSelector(({ artifact }) => getShownSpecialTab(artifact, sessionId));
  const openSpecialTabs = useAppSelector(({ artifact }) => artifact.specialTabsBySession[sessionId]);

  const previews = useMemo(
    () =>
      tabs.flatMap((tab): OpenArtifact[] => {
        const artifact = artifacts.find(({ id }) => id === tab.artifactId);
        return artifact ? [{ tab, artifact }] : [];
      }),
    [tabs, artifacts],
  );
  const active = previews.find(({ tab }) => tab.id === activeTabId);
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
      {active && <PreviewTab key={active.tab.id} {...active} />}
    </section>
  );
}
