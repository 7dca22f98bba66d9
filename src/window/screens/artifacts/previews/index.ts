export { ArtifactRenderer, type ArtifactRendererProps, hasSourceView } from './ArtifactRenderer';
export { type OfficePreviewActions, OfficePreviewActionsContext, type OfficePreviewZoomControls } from './frame/zoom';
export type { SelectedTextContext } from './types';
