/*
 * Runs the marking of places on a shown page and keeps the result in the session's draft. toggle
 * sends commands to the page, and hear takes its answers; a changed list goes through adopt into
 * the store, and each annotation that waits for a picture is queued. capture then asks the page to
 * get ready, takes and saves the screenshot, and writes the outcome back. The batch held here must
 * match the one in the draft, so changes to it go through commit, and followDraft lets go of it
 * when the draft no longer has it.
 */
import {
  BROWSER_ANNOTATION_LABELS,
  type BrowserAnnotation,
  type BrowserAnnotationBatch,
  type BrowserAnnotationCapture,
  BrowserAnnotationGuestChannel,
  BrowserAnnotationGuestCommandType,
  BrowserAnnotationGuestEventType,
  type BrowserAnnotationGuestLabels,
  type BrowserAnnotationGuestMessage,
  BrowserAnnotationLimit,
  BrowserAnnotationProtocolVersion,
  type BrowserAnnotationScreenshotAsset,
  BrowserAnnotationScreenshotStatus,
  identifyBatch,
  isAboutSameBatch,
} from '@shared/cowork/browserAnnotations';
import { normalizeLocalServiceUrlForDedup } from '@window/services/artifacts/localServiceUrl';
import { t } from '@window/services/i18n';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import type { TextKey } from '@window/texts';

const { Start, Sync, PrepareCapture, ResumeAfterCapture, Stop } = BrowserAnnotationGuestCommandType;
const { Changed, CaptureReady, CloseRequested } = BrowserAnnotationGuestEventType;
const { Capturing, Ready, Failed } = BrowserAnnotationScreenshotStatus;

const TIMED_OUT = 'Browser annotation capture timed out.';

interface AnnotatedPage {
  /** The name of the page's frame. */
  frame: string;
  /** The session whose next prompt carries the annotations. */
  draftKey: string;
  url(): string;
  title(): string;
  onModeChange(isAnnotating: boolean): void;
}

type Payload = Partial<BrowserAnnotationGuestMessage>;

/** Keeps the annotations of the shown page in the session's draft, with a picture of each. */
export class AnnotationHost {
  private readonly page: AnnotatedPage;
  private readonly tabId = crypto.randomUUID();
  /**
   * Changes together with navigationVersion, so that a new batch names the document it was begun
   * on.
   */
  private documentId = crypto.randomUUID();
  private navigationVersion = 0;
  /**
   * Empty before the first start and after the draft has lost it. Each change puts a new object
   * here, so compare batches by id.
   */
  private batch: BrowserAnnotationBatch | undefined;
  private isAnnotating = false;
  private revision = 0;
  /**
   * Waiting captures by request id; hear resolves them.
   */
  private readonly pending = new Map<string, (capture: BrowserAnnotationCapture) => void>();
  private readonly active = new Set<string>();
  /** Screenshots that will be deleted once a newer one is stored. */
  private readonly replaced = new Map<string, BrowserAnnotationScreenshotAsset>();
  /** The page can show one target at a time. */
  private captures: Promise<unknown> = Promise.resolve();
  private readonly unsubscribe: () => void;

  constructor(page: AnnotatedPage) {
    this.page = page;
    this.unsubscribe = store.subscribe(() => this.followDraft());
  }

  release(): void {
    this.unsubscribe();
  }

  toggle(): void {
    if (this.isAnnotating) {
      this.stop();
      return;
    }
    // An earlier batch goes on when its page is shown again, otherwise a new and empty one begins.
    const url = this.page.url();
    const isSamePage =
      this.batch && normalizeLocalServiceUrlForDedup(this.batch.pageUrl) === normalizeLocalServiceUrlForDedup(url);
    this.start(isSamePage ? this.batch! : this.begin());
  }

  /** Called when the tab shows another document. */
  leave(): void {
    // The batch stays in the draft and in its field, so toggle can resume it if the address
    // matches later.
    if (this.isAnnotating) this.stop();
    this.documentId = crypto.randomUUID();
    this.navigationVersion += 1;
  }

  hear(message: BrowserAnnotationGuestMessage): void {
    if (!this.batch || !isAboutSameBatch(message, identifyBatch(this.batch))) return;
    if (message.type === CloseRequested) this.stop();
    else if (message.type === Changed && message.annotations) this.adopt(message.annotations);
    else if (message.type === CaptureReady && message.requestId && message.capture) {
      this.pending.get(message.requestId)?.(message.capture);
    }
  }

  private begin(): BrowserAnnotationBatch {
    const now = Date.now();
    return {
      version: BrowserAnnotationProtocolVersion,
      id: crypto.randomUUID(),
      browserTabId: this.tabId,
      documentId: this.documentId,
      navigationVersion: this.navigationVersion,
      pageUrl: this.page.url(),
      pageTitle: this.page.title(),
      annotations: [],
      createdAt: now,
      updatedAt: now,
    };
  }

  private start(batch: BrowserAnnotationBatch): void {
    this.commit(batch);
    this.setMode(true);
    this.send(Start, batch, { annotations: batch.annotations, labels: readLabels() });
  }

  private stop(): void {
    if (this.batch) this.send(Stop, this.batch);
    this.setMode(false);
  }

  private setMode(isAnnotating: boolean): void {
    this.isAnnotating = isAnnotating;
    this.page.onModeChange(isAnnotating);
  }

  /** What was sent or discarded is no longer ours to change. */
  private followDraft(): void {
    const { batch } = this;
    const drafts = store.getState().cowork.draftBrowserAnnotationBatches[this.page.draftKey] ?? [];
    if (!batch || drafts.some(({ id }) => id === batch.id)) return;
    this.batch = undefined;
    // The pictures put aside are dropped from the map without being deleted, since they belong to
    // a batch that is no longer held. While the user is annotating, an empty batch follows at
    // once.
    this.replaced.clear();
    if (this.isAnnotating) this.start(this.begin());
  }

  private commit(batch: BrowserAnnotationBatch): void {
    // The dispatch calls followDraft before it returns. With the field empty that call does
    // nothing; with an older batch there, it could take the change for a sent draft and start
    // another one.
    this.batch = undefined; // the draft does not hold it yet
    const { draftKey } = this.page;
    store.dispatch(coworkSlice.actions.upsertDraftBrowserAnnotationBatch({ draftKey, batch }));
    this.batch = batch;
  }

  private send(
    type: BrowserAnnotationGuestMessage['type'],
    batch: BrowserAnnotationBatch,
    payload: Payload = {},
  ): void {
    // The number rises with each message and does not restart with a new batch.
    const message = { ...identifyBatch(batch), type, revision: ++this.revision, ...payload };
    window.desktopBridge.webView.send(this.page.frame, { channel: BrowserAnnotationGuestChannel.Command, message });
  }

  private adopt(incoming: BrowserAnnotation[]): void {
    const batch = this.batch!;
    const annotations = incoming.slice(0, BrowserAnnotationLimit.MaxAnnotations);
    // Sorts out the old pictures. If a and b were Ready and the page now sends only a, as
    // Capturing, the picture of a is kept aside until the new capture ends, and that of b is
    // deleted at once.
    for (const { id, screenshot } of batch.annotations) {
      const successor = annotations.find(annotation => annotation.id === id);
      const asset = screenshot.status === Ready ? screenshot.asset : undefined;
      if (successor?.screenshot.status === Capturing && asset) this.replaced.set(id, asset);
      if (successor) continue;
      if (asset) this.forget(batch.id, id, asset);
      this.forgetReplaced(batch.id, id);
    }
    const changed: BrowserAnnotationBatch = {
      ...batch,
      annotations,
      pageUrl: this.page.url() || batch.pageUrl,
      pageTitle: annotations[0]?.anchor.pageTitle || batch.pageTitle,
      updatedAt: Date.now(),
    };
    this.commit(changed);
    for (const annotation of annotations)
      if (annotation.screenshot.status === Capturing) this.take(changed, annotation);
  }

  private take(batch: BrowserAnnotationBatch, annotation: BrowserAnnotation): void {
    // The page may send the same Capturing annotation again before its picture is done; it must
    // not be queued twice.
    if (this.active.has(annotation.id)) return;
    this.active.add(annotation.id);
    // capture turns errors into a Failed status, so one bad picture does not hold up those behind
    // it.
    this.captures = this.captures.then(() => this.capture(batch, annotation));
  }

  private async capture(batch: BrowserAnnotationBatch, annotation: BrowserAnnotation): Promise<void> {
    const { id, screenshot } = annotation;
    const requestId = screenshot.status === Capturing ? screenshot.requestId : crypto.randomUUID();
    // The batch may be sent or discarded while a capture waits, and its result must then not be
    // written into another batch.
    const isCurrent = () => this.batch?.id === batch.id;
    try {
      const capture = await this.prepare(batch, requestId, id);
      const asset = await this.store(batch, id, capture);
      if (!isCurrent()) return;
      this.update(id, { capture, screenshot: { status: Ready, asset } });
      this.send(Sync, batch, { annotations: this.batch!.annotations });
      // If the saved picture has the id of the old one, the entry must go, or forgetReplaced below
      // would delete the picture now in use.
      if (this.replaced.get(id)?.assetId === asset.assetId) this.replaced.delete(id);
    } catch (error) {
      // The timeout is told by its text: TIMED_OUT contains 'timed out', so rewording it would
      // turn the reason into capture-failed.
      const reason = String(error).includes('timed out') ? 'timeout' : 'capture-failed';
      if (isCurrent()) this.update(id, { screenshot: { status: Failed, reason, failedAt: Date.now() } });
    } finally {
      if (isCurrent()) this.forgetReplaced(batch.id, id);
      this.active.delete(id);
      // Sent after success and failure alike, and even for a batch that is gone, so that the page
      // can leave the state that prepare asked for.
      this.send(ResumeAfterCapture, batch, { requestId, annotationId: id });
    }
  }

  /** Lets the page hide everything but the target. */
  private async prepare(
    batch: BrowserAnnotationBatch,
    requestId: string,
    annotationId: string,
  ): Promise<BrowserAnnotationCapture> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      return await new Promise((resolve, reject) => {
        // Registered before the command goes out, so the answer finds its resolver.
        this.pending.set(requestId, resolve);
        timer = setTimeout(() => reject(new Error(TIMED_OUT)), BrowserAnnotationLimit.CaptureTimeoutMs);
        this.send(PrepareCapture, batch, { requestId, annotationId });
      });
    } finally {
      clearTimeout(timer);
      this.pending.delete(requestId);
    }
  }

  private async store(
    batch: BrowserAnnotationBatch,
    annotationId: string,
    capture: BrowserAnnotationCapture,
  ): Promise<BrowserAnnotationScreenshotAsset> {
    const { webView, artifact } = window.desktopBridge;
    const picture = await webView.capture(this.page.frame);
    if (!picture.success) throw new Error('Browser screenshot capture is unavailable.');
    // compact depends on how many annotations the batch had when this capture was queued, not on
    // how many it has now.
    const answer = await artifact.saveBrowserAnnotationAsset({
      draftKey: this.page.draftKey,
      batchId: batch.id,
      annotationId,
      imageDataUrl: picture.dataUrl,
      viewportWidth: capture.viewportWidth,
      viewportHeight: capture.viewportHeight,
      targetRect: capture.targetRect,
      markerViewportPoint: capture.markerViewportPoint,
      compact: batch.annotations.length >= BrowserAnnotationLimit.CompactThreshold,
    });
    if (!answer.success) throw new Error(answer.error || 'Screenshot save failed.');
    return answer.asset;
  }

  private update(annotationId: string, change: Partial<BrowserAnnotation>): void {
    // Callers check first that the batch is still current.
    const batch = this.batch!;
    const updatedAt = Date.now();
    const annotations = batch.annotations.map(annotation =>
      annotation.id === annotationId ? { ...annotation, ...change, updatedAt } : annotation,
    );
    this.commit({ ...batch, annotations, updatedAt });
  }

  private forgetReplaced(batchId: string, annotationId: string): void {
    const asset = this.replaced.get(annotationId);
    this.replaced.delete(annotationId);
    if (asset) this.forget(batchId, annotationId, asset);
  }

  private forget(batchId: string, annotationId: string, { assetId }: BrowserAnnotationScreenshotAsset): void {
    const { draftKey } = this.page;
    void window.desktopBridge.artifact.deleteBrowserAnnotationAsset({ draftKey, batchId, annotationId, assetId });
  }
}

function readLabels(): BrowserAnnotationGuestLabels {
  // Two labels borrow common texts; the rest build their key, so a label named note would need the
  // text artifactBrowserAnnotationNote. The cast hides a missing one from the type checker.
  const labels = BROWSER_ANNOTATION_LABELS.map(label => {
    if (label === 'cancel') return [label, t('cancel')];
    if (label === 'remove') return [label, t('delete')];
    const name = `${label[0]!.toUpperCase()}${label.slice(1)}`;
    return [label, t(`artifactBrowserAnnotation${name}` as TextKey)];
  });
  return Object.fromEntries(labels) as BrowserAnnotationGuestLabels;
}
