/*
 * Shows the annotations of all given batches as one badge with a count, which unfolds into a
 * numbered list. A row names what was annotated and its page, then the comment and the changes
 * made to the element, each as old value → new value. The batches come from the caller and are
 * only read here; the badge itself keeps just whether it is open. Each thumbnail fetches its own
 * picture over the desktop bridge once its asset is known.
 */
import {
  type BrowserAnnotation,
  BrowserAnnotationAnchorKind,
  type BrowserAnnotationBatch,
  type BrowserAnnotationElementChangeProperty,
  BrowserAnnotationScreenshotStatus,
  getBrowserAnnotationElementChanges,
} from '@shared/cowork/browserAnnotations';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { MessageSquarePlus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { UnfoldingBadge } from './UnfoldingBadge';

interface BadgeProps {
  /** The session whose annotations they are. */
  draftKey: string;
  batches: readonly BrowserAnnotationBatch[];
  align?: 'left' | 'right';
  /**
   * Has no effect while `readOnly` is set, because it is then not passed on to the badge.
   */
  onClear?(): void;
  readOnly?: boolean;
}

/** Counts the annotations that go with a message, and unfolds them into a list. */
export function BrowserAnnotationAttachmentBadge(props: BadgeProps) {
  const { draftKey, batches, align = 'left', onClear, readOnly = false } = props;
  const [isOpen, setIsOpen] = useState(false);
  // Flattened before numbering, so the numbers run on across batches: two batches with 2 and 3
  // annotations give rows 1 to 5. The batch stays beside each annotation because the row needs its
  // id and page.
  const rows = batches.flatMap(batch => batch.annotations.map(annotation => ({ batch, annotation })));
  // Must stay below `useState`, since React needs the same hooks in each render, even when there
  // is nothing to show.
  if (rows.length === 0) return null;
  return (
    <UnfoldingBadge
      icon={<MessageSquarePlus size={14} className="shrink-0" />}
      label={t('browserAnnotationsCount', { count: rows.length })}
      isOpen={isOpen}
      onOpenChange={setIsOpen}
      clearLabel={t('browserAnnotationsClear')}
      onClear={readOnly ? undefined : onClear}
      align={align}
      panelWidth="min(360px, 100vw - 32px)"
    >
      <h3 className="px-2 py-1.5 text-small text-text-muted">{t('browserAnnotationsTitle')}</h3>
      <ul className="max-h-72 overflow-y-auto">
        {rows.map(({ batch, annotation }, index) => (
          <Row key={annotation.id} draftKey={draftKey} batch={batch} annotation={annotation} index={index + 1} />
        ))}
      </ul>
    </UnfoldingBadge>
  );
}

interface RowProps {
  draftKey: string;
  batch: BrowserAnnotationBatch;
  annotation: BrowserAnnotation;
  index: number;
}

function Row({ draftKey, batch, annotation, index }: RowProps) {
  const { anchor, comment, elementEdit, screenshot } = annotation;
  // An element is called by its tag name, which needs no translation. The other kinds have a text
  // whose key ends in the kind, so a new kind needs such a text too.
  const target =
    anchor.kind === BrowserAnnotationAnchorKind.Element
      ? anchor.tagName
      : t(`browserAnnotationTarget_${anchor.kind}` as const);
  return (
    <li className="flex gap-2.5 px-2 py-1.5">
      <AnnotationThumbnail
        draftKey={draftKey}
        batchId={batch.id}
        annotationId={annotation.id}
        assetId={screenshot.status === BrowserAnnotationScreenshotStatus.Ready ? screenshot.asset.assetId : undefined}
        index={index}
      />
      <div className="min-w-0 flex-1">
        <div className="flex items-baseline gap-2">
          <span className="shrink-0">{target}</span>
          <span className="truncate text-small text-text-muted">{batch.pageTitle || batch.pageUrl}</span>
        </div>
        {comment && <p className="line-clamp-2 wrap-anywhere">{comment}</p>}
        {getBrowserAnnotationElementChanges(elementEdit).map(({ property, originalValue, currentValue }) => (
          <p key={property} className="wrap-anywhere text-small text-text-secondary">
            {nameOf(property)}: {show(originalValue)} → {show(currentValue)}
          </p>
        ))}
      </div>
    </li>
  );
}

/** Where the fields on the page are not called as the properties that they change. */
const FIELDS: { [Property in BrowserAnnotationElementChangeProperty]?: string[] } = {
  color: ['TextColor'],
  backgroundColor: ['Background'],
  fontFamily: ['Font'],
  rowGap: ['Gap', 'Vertical'],
  columnGap: ['Gap', 'Horizontal'],
};

/** Called as in the editor on the page. */
function nameOf(property: BrowserAnnotationElementChangeProperty): string {
  // `FIELDS` goes first; otherwise the name is cut behind a leading "padding" or "margin" without
  // losing a letter. So `paddingTop` becomes "padding" and "Top", whose texts join to "Padding
  // Top", while `rowGap` takes the texts of "Gap" and "Vertical". A name with neither beginning
  // stays whole and needs a text of its own.
  const words = FIELDS[property] ?? property.split(/(?<=^padding|^margin)/);
  return words
    .map(word => t(`artifactBrowserAnnotation${word[0]!.toUpperCase()}${word.slice(1)}` as TextKey))
    .join(' ');
}

/**
 * A missing or empty value becomes a dash; the number 0 is a value and stays "0".
 */
const show = (value: string | number | undefined) => (value === undefined || value === '' ? '—' : String(value));

interface ThumbnailProps {
  draftKey: string;
  batchId: string;
  annotationId: string;
  /** Absent until the picture is taken. */
  assetId?: string;
  /**
   * The number shown on the corner, counted from 1.
   */
  index: number;
}

function AnnotationThumbnail({ draftKey, batchId, annotationId, assetId, index }: ThumbnailProps) {
  const [picture, setPicture] = useState<string>();
  useEffect(() => {
    // Takes away the former picture at once, so that it is not seen under another annotation while
    // the new one loads.
    setPicture(undefined);
    const { readBrowserAnnotationAsset } = window.desktopBridge.artifact;
    // Without an asset, or with a bridge that lacks this call, the box stays empty and carries
    // only its number. The effect runs again when `assetId` arrives.
    if (!assetId || !readBrowserAnnotationAsset) return;
    let isGone = false;
    readBrowserAnnotationAsset({ draftKey, batchId, annotationId, assetId }).then(
      answer => {
        // An answer may come after the ids have changed or the row has gone, and must then not
        // replace the newer picture. A refused or failed read leaves the box empty without a
        // message.
        if (!isGone && answer?.success) setPicture(answer.dataUrl);
      },
      () => undefined,
    );
    // Each run of the effect has its own `isGone`, so this turns off only the request that the run
    // started.
    return () => {
      isGone = true;
    };
  }, [draftKey, batchId, annotationId, assetId]);
  return (
    <div className="relative h-10 w-14 shrink-0 rounded-md border bg-surface">
      {picture && <img src={picture} alt="" className="size-full rounded-md object-cover" />}
      <span className="absolute -top-1.5 -left-1.5 flex size-4.5 items-center justify-center rounded-full bg-primary text-[10px] text-primary-foreground">
        {index}
      </span>
    </div>
  );
}
