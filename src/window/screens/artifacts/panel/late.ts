export { ArtifactFinder } from '../finding/ArtifactFinder';
export { ArtifactPanel } from './ArtifactPanel';
export { LastExchange } from './LastExchange';
