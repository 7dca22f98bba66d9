import type { ShareDeploymentCandidateSource } from '@shared/sharing/candidateSources';
import type { ArtifactTypeValue } from './fileKinds';

/** Something that the agent made or pointed to, and that can be shown. */
export interface Artifact {
  /** The same message read again gives the same ids. */
  id: string;
  /** Where it was found. */
  messageId: string;
  sessionId: string;
  type: ArtifactTypeValue;
  title: string;
  /** Text or data once loaded; the address of what has no file. */
  content: string;
  /** Changes whenever the file was read again. */
  contentVersion?: number;
  fileName?: string;
  filePath?: string;
  /** Where a saved medium came from. */
  remoteUrl?: string;
  url?: string;
  localService?: LocalServiceArtifactInfo;
  language?: string;
  source?: 'tool';
  createdAt: number;
}

export interface LocalServiceArtifactInfo {
  url: string;
  origin: string;
  projectDirectory?: string;
  /** Most reliable source first. */
  projectCandidates?: ProjectDirectoryCandidate[];
}

/** A directory that may hold the project behind a local web service. */
export interface ProjectDirectoryCandidate {
  directory: string;
  source: ShareDeploymentCandidateSource;
  /** 0 to 100. */
  confidence: number;
  reason?: string;
  evidence?: string;
  messageId?: string;
  pid?: number;
  detectedAt?: number;
}
