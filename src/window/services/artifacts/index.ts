export type { Artifact, LocalServiceArtifactInfo, ProjectDirectoryCandidate } from './artifact';
export { collectSessionArtifacts } from './detect/collect';
export { parseMediaTokensFromText } from './detect/fileArtifacts';
export { loadDetectedFileArtifact } from './detect/loadFile';
export { type DisplayOptions, dedupeArtifactsForDisplay } from './display';
export { ArtifactTypeValue } from './fileKinds';
export { watchFile } from './watchFile';
