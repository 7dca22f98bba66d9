export { addAgentFiles, findAgentFiles } from './agentFiles';
export type { Artifact, LocalServiceArtifactInfo, ProjectDirectoryCandidate } from './artifact';
export { parseFileLinksFromMessage, parseFilePathsFromText, parseMediaTokensFromText } from './detect/fileArtifacts';
export {
  hasToolResultMediaAssets,
  parseRemoteImageArtifactsFromText,
  parseToolResultMediaArtifacts,
} from './detect/mediaArtifacts';
export { parseToolArtifact } from './detect/writtenFile';
export { dedupeArtifactsForDisplay, resolveArtifactIdForDisplay } from './display';
export { ArtifactTypeValue } from './fileKinds';
export { isIgnoredArtifactPath, isPathInsideDirectory, toAbsoluteArtifactPath } from './paths';
