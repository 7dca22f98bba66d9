import { useLayoutEffect, useRef, useState } from 'react';
import { useElementSize } from '../frame/useElementSize';
import { MAX_SCALE, MIN_SCALE, ZoomBadge, ZoomButtons } from './PictureZoom';
import type { Picture } from './pictures';

const MARGIN = 16;

interface PictureViewProps {
  picture: Picture;
  title: string;
  /** Drawings keep their sharpness at any size, so they fill their place from the start. */
  isDrawing?: boolean;
  zoom: 'badge' | 'buttons';
  /** Of the sheet below the picture. */
  background?: string;
}

/** A picture fitted into its place. Ctrl or Cmd and the wheel enlarge it. */
export function PictureView({ picture, title, isDrawing = false, zoom, background = '#fff' }: PictureViewProps) {
  const [scale, setScale] = useState(1);
  const [area, setArea] = useState<HTMLElement | null>(null);
  const size = useElementSize(area);
  const Zoom = zoom === 'badge' ? ZoomBadge : ZoomButtons;

  useLayoutEffect(() => {
    if (!area) return;
    // React's own listener could not keep the page from zooming.
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      setScale(last => Math.min(MAX_SCALE, Math.max(MIN_SCALE, last - event.deltaY * 0.001)));
    };
    area.addEventListener('wheel', onWheel, { passive: false });
    return () => area.removeEventListener('wheel', onWheel);
  }, [area]);

  const fit = size && Math.min((size.width - 2 * MARGIN) / picture.width, (size.height - 2 * MARGIN) / picture.height);
  const width = fit && Math.max(1, picture.width * (isDrawing ? fit : Math.min(1, fit)) * scale);
  useCentre(area, width);

  return (
    <div className="relative h-full">
      <div ref={setArea} className="flex h-full overflow-auto">
        {width && (
          <img
            src={picture.src}
            alt={title}
            className="m-auto box-content max-w-none shrink-0 border-transparent bg-clip-padding"
            style={{ width, borderWidth: MARGIN, backgroundColor: background }}
          />
        )}
      </div>
      <Zoom scale={scale} onChange={setScale} />
    </div>
  );
}

/** What was in the middle stays there when the picture grows or shrinks. */
function useCentre(area: HTMLElement | null, width: number | undefined): void {
  const last = useRef(width);
  useLayoutEffect(() => {
    if (!area || !width || !last.current) {
      last.current = width;
      return;
    }
    const growth = width / last.current;
    last.current = width;
    area.scrollLeft = (area.scrollLeft + area.clientWidth / 2) * growth - area.clientWidth / 2;
    area.scrollTop = (area.scrollTop + area.clientHeight / 2) * growth - area.clientHeight / 2;
  }, [area, width]);
}
