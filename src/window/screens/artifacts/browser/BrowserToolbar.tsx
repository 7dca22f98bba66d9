/*
 * Draws the controls above the embedded browser. It holds no browser state of its own: what is
 * shown follows from the props, and clicks go back to the owner through callbacks. Only the
 * address field keeps something, the text being typed, until the page's address changes.
 */
import { t } from '@window/services/i18n';
import type { BrowserPage } from '@window/state/artifact';
import { classNames, IconButton } from '@window/widgets';
import { ArrowLeft, ArrowRight, Camera, Check, MessageSquarePlus, Minus, Plus, RotateCw, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { BrowserScreenshotStatus } from './BrowserTab';

/**
 * Must stay in ascending order, and without a zero, because the neighbours are found by position
 * and tested for truth.
 */
const ZOOM_FACTORS = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

interface BrowserToolbarProps {
  page: BrowserPage;
  view: { isReady: boolean; isLoading: boolean; canGoBack: boolean; canGoForward: boolean };
  zoomFactor: number;
  isAnnotating: boolean;
  isCapturing: boolean;
  screenshotStatus?: BrowserScreenshotStatus;
  /**
   * Gets the text just as it was typed; the owner has to make an address of it.
   */
  onOpen(typed: string): void;
  /**
   * Negative steps go back, positive ones forward.
   */
  onGo(steps: number): void;
  /**
   * One callback for both actions; the owner chooses by isLoading, as the icon does.
   */
  onReloadOrStop(): void;
  /**
   * Takes an absolute factor, with 1 for 100%, not a step.
   */
  onZoom(factor: number): void;
  onAnnotate(): void;
  onScreenshot(): void;
}

export function BrowserToolbar(props: BrowserToolbarProps) {
  const { page, view, zoomFactor, isAnnotating, isCapturing, screenshotStatus } = props;
  // Controls that act on a page stay disabled until the view is ready and an address is set.
  const hasPage = view.isReady && page.url !== '';
  // From 1 the neighbours are 0.9 and 1.1. At 0.25 or 3 one of them is undefined, which disables
  // its button.
  const smaller = ZOOM_FACTORS.findLast(factor => factor < zoomFactor);
  const larger = ZOOM_FACTORS.find(factor => factor > zoomFactor);
  return (
    <div className="flex h-10 shrink-0 items-center gap-0.5 border-b px-2">
      <IconButton
        label={t('artifactBrowserBack')}
        size="small"
        disabled={!view.canGoBack}
        onClick={() => props.onGo(-1)}
      >
        <ArrowLeft size={15} />
      </IconButton>
      <IconButton
        label={t('artifactBrowserForward')}
        size="small"
        disabled={!view.canGoForward}
        onClick={() => props.onGo(1)}
      >
        <ArrowRight size={15} />
      </IconButton>
      <IconButton
        label={t(view.isLoading ? 'artifactBrowserStop' : 'artifactBrowserReload')}
        size="small"
        disabled={!hasPage}
        onClick={props.onReloadOrStop}
      >
        {view.isLoading ? <X size={15} /> : <RotateCw size={14} />}
      </IconButton>
      <AddressField page={page} onOpen={props.onOpen} />
      <IconButton
        label={t('artifactZoomOut')}
        size="small"
        disabled={!hasPage || !smaller}
        onClick={() => smaller && props.onZoom(smaller)}
      >
        <Minus size={14} />
      </IconButton>
      {zoomFactor !== 1 && (
        <button
          type="button"
          title={t('artifactZoomReset')}
          className="h-7 rounded-md px-1 text-small text-text-secondary tabular-nums hover:bg-surface-hover"
          onClick={() => props.onZoom(1)}
        >
          {Math.round(zoomFactor * 100)}%
        </button>
      )}
      <IconButton
        label={t('artifactZoomIn')}
        size="small"
        disabled={!hasPage || !larger}
        onClick={() => larger && props.onZoom(larger)}
      >
        <Plus size={14} />
      </IconButton>
      <IconButton
        label={t('artifactBrowserScreenshot')}
        size="small"
        disabled={!hasPage || isCapturing}
        onClick={props.onScreenshot}
      >
        {screenshotStatus === 'copied' ? <Check size={15} /> : <Camera size={15} />}
      </IconButton>
      <IconButton
        label={t(isAnnotating ? 'artifactBrowserAnnotateStop' : 'artifactBrowserAnnotate')}
        size="small"
        aria-pressed={isAnnotating}
        disabled={!hasPage}
        className={classNames(isAnnotating && 'bg-primary/15 text-primary hover:bg-primary/25 hover:text-primary')}
        onClick={props.onAnnotate}
      >
        <MessageSquarePlus size={15} />
      </IconButton>
    </div>
  );
}

function AddressField({ page, onOpen }: Pick<BrowserToolbarProps, 'page' | 'onOpen'>) {
  // A draft of its own, so typing does not touch the stored address.
  const [text, setText] = useState(page.address);
  // Depends on the address alone: a new title leaves half-typed text in place, while a new address
  // replaces it.
  useEffect(() => setText(page.address), [page.address]);
  return (
    <form
      className="mx-1 min-w-0 flex-1"
      onSubmit={event => {
        // Without this the form would submit itself and load the whole window anew.
        event.preventDefault();
        onOpen(text);
      }}
    >
      <input
        type="text"
        value={text}
        data-empty-address={page.address ? undefined : true}
        aria-label={t('artifactBrowserAddress')}
        placeholder={t('artifactBrowserAddressPlaceholder')}
        title={page.title || undefined}
        spellCheck={false}
        autoComplete="off"
        className="h-7 w-full rounded-md border border-transparent bg-surface px-2.5 text-small outline-none hover:border-border focus:border-primary"
        onFocus={event => event.target.select()}
        onChange={event => setText(event.target.value)}
        onKeyDown={event => {
          // Drops what was typed and shows the page's address again.
          if (event.key === 'Escape') setText(page.address);
        }}
      />
    </form>
  );
}
