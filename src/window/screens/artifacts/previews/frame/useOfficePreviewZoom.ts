import { useCallback, useContext, useEffect, useMemo, useState } from 'react';
import { OfficePreviewActionsContext, type OfficePreviewZoomControls } from './zoom';

export const OfficeZoom = { Default: 1, Step: 0.1 } as const;
const MIN_ZOOM = 0.25;
const MAX_ZOOM = 4;
const WHEEL_STEP_OUT = 0.1;

export const clampOfficeZoomFactor = (factor: number): number =>
  Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, Math.round(factor * 100) / 100));

export interface OfficePreviewZoom {
  zoomFactor: number;
  zoomIn(): void;
  zoomOut(): void;
  resetZoom(): void;
  /** For a listener that is not passive, on the page or in a frame. Ctrl or Cmd and the wheel are one step. */
  handleNativeWheelZoom(event: WheelEvent): void;
}

export function useOfficePreviewZoom(): OfficePreviewZoom {
  const [zoomFactor, setZoomFactor] = useState<number>(OfficeZoom.Default);
  const changeBy = useCallback((step: number) => setZoomFactor(last => clampOfficeZoomFactor(last + step)), []);
  const actions = useMemo(
    () => ({
      zoomIn: () => changeBy(OfficeZoom.Step),
      zoomOut: () => changeBy(-OfficeZoom.Step),
      resetZoom: () => setZoomFactor(OfficeZoom.Default),
      handleNativeWheelZoom(event: WheelEvent) {
        if (!event.ctrlKey && !event.metaKey) return;
        event.preventDefault();
        changeBy(event.deltaY > 0 ? -WHEEL_STEP_OUT : OfficeZoom.Step);
      },
    }),
    [changeBy],
  );
  return { zoomFactor, ...actions };
}

/** Hands the zoom of a document to whoever has a bar for it, while there is something to enlarge. */
export function useRegisterOfficePreviewZoomControls(
  { zoomFactor, zoomIn, zoomOut, resetZoom }: OfficePreviewZoom,
  isShown: boolean,
  displayZoomFactor?: number,
): void {
  const setZoomControls = useContext(OfficePreviewActionsContext)?.setZoomControls;
  useEffect(() => {
    if (!setZoomControls || !isShown) return;
    const controls: OfficePreviewZoomControls = {
      ...{ zoomFactor, displayZoomFactor },
      ...{ onZoomIn: zoomIn, onZoomOut: zoomOut, onResetZoom: resetZoom },
    };
    setZoomControls(controls);
    // A view that came later may have put its own in their place.
    return () => setZoomControls(current => (current === controls ? null : current));
  }, [setZoomControls, isShown, zoomFactor, displayZoomFactor, zoomIn, zoomOut, resetZoom]);
}
