export { ArtifactFinder } from '../finding/ArtifactFinder';
export { ArtifactPanel } from './ArtifactPanel';
