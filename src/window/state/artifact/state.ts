import type { Artifact } from '@window/services/artifacts/artifact';
import type { BrowserPage } from './browser';

export const ArtifactContentView = { Preview: 'preview', Source: 'source' } as const;
export type ArtifactContentView = (typeof ArtifactContentView)[keyof typeof ArtifactContentView];

/** Tabs of the panel that show something else than one result. */
export const ArtifactSpecialTab = { FileList: 'file_list', Browser: 'browser', Subagents: 'subagents' } as const;
export type ArtifactSpecialTab = (typeof ArtifactSpecialTab)[keyof typeof ArtifactSpecialTab];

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
  /** The open ones, in the order in which they were opened. */
  specialTabsBySession: Record<string, ArtifactSpecialTab[]>;
  /** Shown while no preview tab is active; the file list at first. */
  activeSpecialTabBySession: Record<string, ArtifactSpecialTab>;
  browserBySession: Record<string, BrowserPage>;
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
  specialTabsBySession: {},
  activeSpecialTabBySession: {},
  browserBySession: {},
  panelOpenBySession: {},
  isPanelOpen: false,
  selectedArtifactId: null,
  panelWidth: 480,
};
