import type { Artifact } from '@window/services/artifacts/artifact';

export const ArtifactContentView = { Preview: 'preview', Source: 'source' } as const;
export type ArtifactContentView = (typeof ArtifactContentView)[keyof typeof ArtifactContentView];

export interface ArtifactPreviewTab {
  id: string;
  artifactId: string;
  contentView: ArtifactContentView;
  openedAt: number;
}

export interface ArtifactState {
  /** In the order in which they were found. */
  artifactsBySession: Record<string, Artifact[]>;
  previewTabsBySession: Record<string, ArtifactPreviewTab[]>;
  /** Null while the panel shows something else than an artifact, or nothing. */
  activePreviewTabIdBySession: Record<string, string | null>;
  panelOpenBySession: Record<string, boolean>;
  /** Used where no session is given. */
  isPanelOpen: boolean;
  selectedArtifactId: string | null;
  panelWidth: number;
}

export const MIN_PANEL_WIDTH = 320;
export const MAX_PANEL_WIDTH = 1200;

export const initialArtifactState: ArtifactState = {
  artifactsBySession: {},
  previewTabsBySession: {},
  activePreviewTabIdBySession: {},
  panelOpenBySession: {},
  isPanelOpen: false,
  selectedArtifactId: null,
  panelWidth: 480,
};
