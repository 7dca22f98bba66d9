import type { Artifact } from './artifact';
import { ArtifactTypeValue } from './fileKinds';
import { getArtifactIdentityKeys, isSameArtifact } from './identity';
import { normalizeProjectDirectoryForDedup } from './paths';

export interface DisplayOptions {
  /** The session's working directory: a service that names no other says nothing about its project. */
  defaultProjectDirectory?: string;
}

export function getLocalServiceProjectConfidence(
  { type, localService }: Artifact,
  { defaultProjectDirectory = '' }: DisplayOptions = {},
): 0 | 1 {
  const directory = localService?.projectDirectory?.trim();
  if (type !== ArtifactTypeValue.LocalService || !directory) return 0;
  const isDefault =
    defaultProjectDirectory.trim() !== '' &&
    normalizeProjectDirectoryForDedup(directory) === normalizeProjectDirectoryForDedup(defaultProjectDirectory);
  return isDefault ? 0 : 1;
}

/** Prefers the record with more information, then the newer one. */
export function shouldPreferArtifactForDisplay(
  candidate: Artifact,
  current: Artifact,
  options: DisplayOptions = {},
): boolean {
  if (candidate.type === ArtifactTypeValue.LocalService && current.type === ArtifactTypeValue.LocalService) {
    const gain =
      getLocalServiceProjectConfidence(candidate, options) - getLocalServiceProjectConfidence(current, options);
    if (gain !== 0) return gain > 0;
  }
  if (!candidate.filePath !== !current.filePath) return !!candidate.filePath;
  const isAddress = ({ filePath = '' }: Artifact) => /^file:/i.test(filePath);
  if (isAddress(candidate) !== isAddress(current)) return isAddress(current);
  if (!current.remoteUrl && candidate.remoteUrl) return true;
  if (!current.content && candidate.content) return true;
  return candidate.createdAt >= current.createdAt;
}

/** Removes duplicates. Each artifact keeps its best record and the position of its first one. */
export const dedupeArtifactsForDisplay = (artifacts: readonly Artifact[], options?: DisplayOptions): Artifact[] =>
  dedupe(artifacts, getArtifactIdentityKeys, options);

/** Keeps one record per message, since each turn shows its own artifacts. */
export const dedupeArtifactsWithinMessages = (artifacts: readonly Artifact[]): Artifact[] =>
  dedupe(artifacts, artifact => getArtifactIdentityKeys(artifact).map(key => `${artifact.messageId}:${key}`));

function dedupe(
  artifacts: readonly Artifact[],
  keysOf: (artifact: Artifact) => string[],
  options?: DisplayOptions,
): Artifact[] {
  const shown: Artifact[] = [];
  const positionByKey = new Map<string, number>();
  for (const artifact of artifacts) {
    const keys = keysOf(artifact);
    const known = keys.map(key => positionByKey.get(key)).find(position => position !== undefined);
    const position = known ?? shown.length;
    if (known === undefined || shouldPreferArtifactForDisplay(artifact, shown[known]!, options)) {
      shown[position] = artifact;
    }
    // Includes the keys of dropped records, since a later record may match only those.
    for (const key of keys) positionByKey.set(key, position);
  }
  return shown;
}

/** Returns the id of the record that stands for the given one in the lists. */
export function resolveArtifactIdForDisplay(
  artifacts: readonly Artifact[],
  id: string,
  options?: DisplayOptions,
): string {
  const artifact = artifacts.find(listed => listed.id === id);
  if (!artifact) return id;
  const shown = dedupeArtifactsForDisplay(artifacts, options);
  if (shown.includes(artifact)) return id;
  return shown.find(listed => isSameArtifact(artifact, listed))?.id ?? id;
}
