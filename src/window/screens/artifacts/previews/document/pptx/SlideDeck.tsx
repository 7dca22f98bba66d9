/*
 * Shows slide pictures in one of two layouts, chosen by the measured width of the stage. A wide
 * stage has the active slide beside a list of thumbnails, and both the keys and the list change
 * the chosen index; a narrow one stacks all slides in a scrolling column. The scale comes from the
 * free room, the ratio and the zoom, and sizes the pictures in both layouts.
 */
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useElementSize } from '../../frame/useElementSize';
import { useOfficePreviewZoom, useRegisterOfficePreviewZoomControls } from '../../frame/useOfficePreviewZoom';
import { getSlideScale, isWideLayout, PPTX_RENDER_WIDTH, PPTX_THUMBNAIL_WIDTH } from './fitSlide';
import type { Slides } from './loadSlides';
import { SlideCount } from './SlideCount';

const PADDING = 16;
/**
 * The extra 40 has to hold the padding and border of the list around each thumbnail.
 */
const THUMBNAILS_WIDTH = PPTX_THUMBNAIL_WIDTH + 40;

/**
 * How far a key moves from the active slide. The infinite steps of Home and End are cut to the
 * first and last slide by the limits in onKeyDown.
 */
const STEPS: Record<string, number> = {
  ...{ ArrowDown: 1, ArrowRight: 1, PageDown: 1, ArrowUp: -1, ArrowLeft: -1, PageUp: -1 },
  ...{ Home: Number.NEGATIVE_INFINITY, End: Number.POSITIVE_INFINITY },
};

/** One slide with the others beside it; where there is no room for that, one below the other. */
export function SlideDeck({ addresses, ratio }: Slides) {
  // State and not a ref: setting it renders again, so the size and the wheel listener get the
  // element as soon as it exists.
  const [stage, setStage] = useState<HTMLElement | null>(null);
  const { width: frameWidth = 0, height = 0 } = useElementSize(stage) ?? {};
  const [chosen, setChosen] = useState(0);
  // The choice can outlive a longer deck: with 9 chosen and 5 slides left, the active one is 4.
  const active = Math.min(chosen, addresses.length - 1);
  const isWide = isWideLayout(frameWidth);
  const zoom = useOfficePreviewZoom();
  // On a narrow stage of 500 this is 500 - 32 = 468; a wide one also gives up the room of the
  // thumbnails.
  const width = frameWidth - 2 * PADDING - (isWide ? THUMBNAILS_WIDTH : 0);
  const scale = getSlideScale({ frameWidth, width, height: height - 2 * PADDING }, ratio, zoom.zoomFactor);
  useRegisterOfficePreviewZoomControls(zoom, addresses.length > 0, scale);

  useEffect(() => {
    // Added by hand because React listens for the wheel passively, where a handler cannot prevent
    // the scrolling.
    stage?.addEventListener('wheel', zoom.handleNativeWheelZoom, { passive: false });
    return () => stage?.removeEventListener('wheel', zoom.handleNativeWheelZoom);
  }, [stage, zoom.handleNativeWheelZoom]);

  const onKeyDown = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    // On a narrow stage the keys stay with the browser, which scrolls the column with them.
    if (!step || !isWide) return;
    event.preventDefault();
    // Counts from the active index, not the chosen one, which may lie past the end. In a deck of
    // 5, PageDown at 4 stays at 4, and Home gives 0.
    setChosen(Math.max(0, Math.min(addresses.length - 1, active + step)));
  };
  const size = { width: PPTX_RENDER_WIDTH * scale, height: PPTX_RENDER_WIDTH * ratio * scale };
  const slide = (index: number) => (
    <img
      key={index}
      src={addresses[index]}
      alt={t('artifactSlideLabel', { n: index + 1 })}
      className={classNames(
        'max-w-none shrink-0 bg-white outline outline-border',
        isWide ? 'm-auto' : 'mx-auto',
        index === active && 'is-active-slide',
      )}
      style={size}
    />
  );
  return (
    <div className="flex h-full flex-col">
      <SlideCount count={addresses.length} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the slides can be leafed through from anywhere in it */}
      <div ref={setStage} className="flex min-h-0 flex-1 bg-surface" onKeyDown={onKeyDown}>
        {frameWidth > 0 && isWide && (
          <Thumbnails addresses={addresses} ratio={ratio} active={active} onChoose={setChosen} />
        )}
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus no key could scroll it */}
        <div id="pptx-main" tabIndex={0} className="flex min-w-0 flex-1 flex-col gap-4 overflow-auto p-4 outline-none">
          {frameWidth > 0 && (isWide ? slide(active) : addresses.map((_, index) => slide(index)))}
        </div>
      </div>
    </div>
  );
}

interface ThumbnailsProps extends Slides {
  active: number;
  onChoose(index: number): void;
}

/**
 * Only the active thumbnail can be reached with Tab, so the list is a single stop; arrow keys
 * pressed in it bubble up to the handler of SlideDeck.
 */
function Thumbnails({ addresses, ratio, active, onChoose }: ThumbnailsProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Finds the button by its place, so the list may have no children besides the thumbnails. With
    // "nearest" it does not move when the active one is already in full view.
    list.current?.children[active]?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  return (
    <div
      ref={list}
      className="flex shrink-0 flex-col gap-2 overflow-y-auto border-r p-3"
      style={{ width: THUMBNAILS_WIDTH }}
    >
      {addresses.map((address, index) => (
        <button
          key={address}
          type="button"
          tabIndex={index === active ? 0 : -1}
          aria-label={t('artifactSlideLabel', { n: index + 1 })}
          aria-current={index === active}
          className={classNames(
            'shrink-0 self-start rounded-sm outline-2 [content-visibility:auto]',
            index === active ? 'is-active-thumbnail outline outline-primary' : 'outline-transparent hover:outline',
          )}
          onClick={() => onChoose(index)}
        >
          <img
            src={address}
            alt=""
            loading="lazy"
            className="bg-white"
            style={{ width: PPTX_THUMBNAIL_WIDTH, height: PPTX_THUMBNAIL_WIDTH * ratio }}
          />
        </button>
      ))}
    </div>
  );
}
