import { ShareDeploymentCandidateSource } from '@shared/sharing/candidateSources';
import type { Artifact, ProjectDirectoryCandidate } from './artifact';
import { ArtifactTypeValue } from './fileKinds';
import { normalizeProjectDirectoryForDedup } from './paths';

const { Process, ProcessCwd, Workspace, WorkspaceChild, Cache, ArtifactMetadata } = ShareDeploymentCandidateSource;

/** Sources outside the conversation: a lookup or the user's confirmation. */
const LOCAL_SERVICE_RESOLVED_CANDIDATE_SOURCES: ReadonlySet<ShareDeploymentCandidateSource> = new Set([
  Process,
  ProcessCwd,
  Workspace,
  WorkspaceChild,
  Cache,
  ArtifactMetadata,
]);

const isResolved = ({ source }: ProjectDirectoryCandidate) => LOCAL_SERVICE_RESOLVED_CANDIDATE_SOURCES.has(source);

/** Summarises the conversation's hints about a service's project, to notice when they change. */
export function getLocalServiceContextCandidateKey({ localService }: Artifact): string {
  return (localService?.projectCandidates ?? [])
    .filter(candidate => !isResolved(candidate))
    .map(({ source, directory, messageId = '', confidence }) =>
      [source, normalizeProjectDirectoryForDedup(directory), messageId, confidence].join(':'),
    )
    .join('|');
}

/**
 * A service is found again after every turn, knowing only the conversation. What was looked up or confirmed before
 * stays with it until the conversation says something new.
 */
export function preserveResolvedLocalServiceProjectMetadata(current: Artifact, next: Artifact): Artifact {
  const isService = ({ type }: Artifact) => type === ArtifactTypeValue.LocalService;
  const [known, found] = [current.localService, next.localService];
  if (!isService(current) || !isService(next) || !known || !found) return next;
  if (!known.projectCandidates?.some(isResolved)) return next;
  if (getLocalServiceContextCandidateKey(current) !== getLocalServiceContextCandidateKey(next)) return next;
  return {
    ...next,
    localService: {
      ...found,
      projectDirectory: known.projectDirectory || found.projectDirectory,
      projectCandidates: known.projectCandidates ?? found.projectCandidates,
    },
  };
}
