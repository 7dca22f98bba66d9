export { openPreview } from './panel/openPreview';
export { PanelButton } from './panel/PanelButton';
export { PanelFrame } from './panel/PanelFrame';
export { showSpecialTab } from './panel/showSpecialTab';
export { togglePanel } from './panel/togglePanel';
