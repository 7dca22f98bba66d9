import { createContext } from 'react';

/** How a document is enlarged at the moment, and how to change that. */
export interface OfficePreviewZoomControls {
  /** 1 is the size at which the document fits. */
  zoomFactor: number;
  /** The scale to show in place of the factor. */
  displayZoomFactor?: number;
  onZoomOut(): void;
  onZoomIn(): void;
  onResetZoom(): void;
}

type ZoomControls = OfficePreviewZoomControls | null;

export interface OfficePreviewActions {
  /** Takes the controls of the document in view; null while there is nothing to enlarge. A state setter does. */
  setZoomControls(controls: ZoomControls | ((current: ZoomControls) => ZoomControls)): void;
}

/** Offered by whoever draws a bar above the previews. The value should stay the same from one drawing to the next. */
export const OfficePreviewActionsContext = createContext<OfficePreviewActions | undefined>(undefined);
