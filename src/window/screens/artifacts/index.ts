export { ArtifactCards } from './cards/ArtifactCards';
export { PanelButton } from './panel/PanelButton';
export { PanelFrame } from './panel/PanelFrame';
export { showSpecialTab } from './panel/showSpecialTab';
