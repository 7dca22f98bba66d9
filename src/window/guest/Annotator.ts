/*
 * Runs the annotating of one page: it holds the list of annotations, at most one open editor, and
 * what the layer draws for both. Commands arrive through `hear`, while the user's clicks and keys
 * arrive as calls such as `annotateElement`, `annotate` and `save`. A save, a deletion or a clear
 * command ends in `tellChanged`, which redraws the markers and reports the whole list; a synced
 * list is adopted without an answer. Element edits are applied to the page itself, so an edit that
 * leaves the list must also be undone on the page.
 */
import {
  type BrowserAnnotation,
  type BrowserAnnotationAnchor,
  BrowserAnnotationAnchorKind,
  type BrowserAnnotationCapture,
  type BrowserAnnotationElementEdit,
  BrowserAnnotationGuestCommandType,
  BrowserAnnotationGuestEventType,
  type BrowserAnnotationGuestMessage,
  BrowserAnnotationLimit,
  type BrowserAnnotationRect,
  BrowserAnnotationScreenshotStatus,
  getBrowserAnnotationElementChanges,
  hasBrowserAnnotationContent,
  isAboutSameBatch,
  markerOffset,
  resolveBrowserAnnotationMarkerViewportPoint,
} from '@shared/cowork/browserAnnotations';
import { EditorCard } from './layer/EditorCard';
import { Layer } from './layer/Layer';
import { labelsOf } from './layer/labels';
import { captureFor, currentRect, elementAnchor, pageScroll, rectOf } from './page/anchors';
import { applyElementEdit, continueElementEdit, restoreElementEdit, sameElementChanges } from './page/elementEdits';
import { resolveElement } from './page/selectors';

/** The annotation that is being written. */
interface OpenEditor {
  anchor: BrowserAnnotationAnchor;
  /** Absent while a new annotation is made. */
  annotation?: BrowserAnnotation;
  /**
   * Set only for element anchors whose element was found. The page may remove it later, hence the
   * `isConnected` checks before it is measured.
   */
  element?: HTMLElement;
  edit?: BrowserAnnotationElementEdit;
  /** How the element looked when the editor was opened. */
  initialEdit?: BrowserAnnotationElementEdit;
}

type EventPayload = Partial<
  Pick<BrowserAnnotationGuestMessage, 'annotations' | 'annotationId' | 'requestId' | 'capture'>
>;

/** Keeps the annotations of one page while the user makes them, and draws them over the page. */
export class Annotator {
  readonly layer: Layer;
  /** While a picture is taken, the pointer does nothing. */
  isCapturing = false;
  /**
   * Also the identity that goes out with each message and that incoming commands are compared
   * with.
   */
  private readonly start: BrowserAnnotationGuestMessage;
  private readonly report: (message: BrowserAnnotationGuestMessage) => void;
  private readonly card: EditorCard;
  private annotations: BrowserAnnotation[] = [];
  private revision: number;
  private editor: OpenEditor | undefined;
  /**
   * Handle of the frame that `redraw` has asked for, or 0 when none is pending.
   */
  private redrawing = 0;

  constructor(start: BrowserAnnotationGuestMessage, report: (message: BrowserAnnotationGuestMessage) => void) {
    this.start = start;
    this.report = report;
    this.revision = start.revision;
    this.card = new EditorCard(labelsOf(start.labels), {
      save: () => this.save(),
      cancel: () => this.closeEditor(),
      remove: () => this.deleteEdited(),
      changed: () => this.previewEdit(),
    });
    this.card.element.addEventListener('resize', () => this.refreshEditor());
    this.layer = new Layer(this.card.element);
    // The list is still empty here, so nothing is undone; this only applies the edits that the
    // start message brought, for example after a reload.
    this.adopt(start.annotations ?? []);
    this.drawMarkers();
  }

  get isEditing(): boolean {
    return !!this.editor;
  }

  isAbout(command: BrowserAnnotationGuestMessage): boolean {
    return isAboutSameBatch(command, this.start);
  }

  hear(command: BrowserAnnotationGuestMessage): void {
    if (!this.isAbout(command)) return;
    const { Sync, Focus, PrepareCapture, ResumeAfterCapture, Clear } = BrowserAnnotationGuestCommandType;
    if (command.type === Sync) {
      this.adopt(command.annotations ?? []);
      // The number never falls: with 5 held and 3 received it stays 5.
      this.revision = Math.max(this.revision, command.revision);
      this.drawMarkers();
    } else if (command.type === Focus) {
      const annotation = this.find(command.annotationId);
      if (annotation) this.openAnnotation(annotation);
    } else if (command.type === PrepareCapture) {
      this.prepareCapture(command);
    } else if (command.type === ResumeAfterCapture) {
      this.resumeAfterCapture();
    } else if (command.type === Clear) {
      // Closing has to come first. It applies the look from when the editor was opened, and after
      // `adopt` that would put a saved edit back on an element that was just restored.
      this.closeEditor();
      this.adopt([]);
      this.tellChanged();
    }
  }

  /** What was changed on the page stays as it is. */
  stop(): void {
    this.closeEditor();
    // A frame still pending would otherwise run and draw on the removed layer.
    cancelAnimationFrame(this.redrawing);
    this.layer.remove();
  }

  askToClose(): void {
    this.tell(BrowserAnnotationGuestEventType.CloseRequested);
  }

  /** Opens the element's annotation, or begins one. */
  annotateElement(element: HTMLElement): void {
    const anchor = elementAnchor(element);
    // An element is recognised by its selector. Without the check for an empty one, two elements
    // that both lack a selector would pass for the same.
    const known = this.annotations.find(
      other =>
        other.anchor.kind === BrowserAnnotationAnchorKind.Element &&
        !!anchor.selector &&
        other.anchor.selector === anchor.selector,
    );
    this.open({ anchor, annotation: known, element });
  }

  annotate(anchor: BrowserAnnotationAnchor): void {
    this.open({ anchor });
  }

  /** Unless told otherwise, the element gets back the look that it had when the editor was opened. */
  closeEditor({ keepLook = false } = {}): void {
    if (!this.editor) return;
    const { element, initialEdit } = this.editor;
    if (!keepLook && element && initialEdit) applyElementEdit(element, initialEdit);
    this.editor = undefined;
    this.card.close();
    this.layer.showPendingMarker(undefined);
    this.layer.showHighlight(undefined);
  }

  save(): void {
    // The keyboard shortcut calls this directly, so the state of the card's save button is not
    // enough to keep out an annotation without content.
    if (!this.editor || !this.canSave()) return;
    const { annotation, element, edit } = this.editor;
    const comment = this.card.comment.trim().slice(0, BrowserAnnotationLimit.MaxCommentLength);
    // An edit that changes nothing is stored as no edit at all.
    const elementEdit = edit && getBrowserAnnotationElementChanges(edit).length > 0 ? edit : undefined;
    // Measured anew, because the edit or the page may have changed the element since the editor
    // was opened. For an element that has left the page the old anchor must do.
    const anchor = element?.isConnected ? elementAnchor(element) : this.editor.anchor;
    const capture = captureFor(currentRect(anchor, annotation?.capture));
    const screenshot = {
      status: BrowserAnnotationScreenshotStatus.Capturing,
      requestId: createId(),
      startedAt: Date.now(),
    };
    const now = Date.now();
    if (annotation) {
      // A new picture is needed only when the element's changes differ. If just the comment was
      // rewritten, `rest` carries the earlier capture and screenshot over.
      const looksNew = !sameElementChanges(annotation.elementEdit, elementEdit);
      // Taken out first, because otherwise an edit that the user has reverted would survive
      // through the spread.
      const { elementEdit: _old, ...rest } = annotation;
      const saved: BrowserAnnotation = {
        ...rest,
        comment,
        anchor,
        ...(elementEdit && { elementEdit }),
        ...(looksNew && { capture, screenshot }),
        updatedAt: now,
      };
      // Compares by identity, which works because `adopt` points the open editor at the object in
      // the current list.
      this.annotations = this.annotations.map(other => (other === annotation ? saved : other));
    } else if (this.annotations.length < BrowserAnnotationLimit.MaxAnnotations) {
      const saved: BrowserAnnotation = {
        id: createId(),
        order: this.annotations.length,
        comment,
        anchor,
        capture,
        screenshot,
        ...(elementEdit && { elementEdit }),
        createdAt: now,
        updatedAt: now,
      };
      this.annotations = [...this.annotations, saved];
    } else {
      // At the limit nothing is added, and the element gets its earlier look back.
      this.closeEditor();
      this.tellChanged();
      return;
    }
    this.closeEditor({ keepLook: true });
    this.tellChanged();
  }

  /** Returns the cursor to the open editor, unless the user has gone on to something outside of the page. */
  returnFocus(): void {
    if (this.editor && document.hasFocus() && !this.layer.focused) this.card.focus();
  }

  /** Called when the page was scrolled or has another size. */
  redraw(): void {
    // Scrolling can fire many events per frame; one redraw serves them all.
    if (this.redrawing) return;
    this.redrawing = requestAnimationFrame(() => {
      this.redrawing = 0;
      this.layer.keep();
      this.drawMarkers();
      if (this.editor) this.refreshEditor();
      else if (!this.isCapturing) this.layer.showHighlight(undefined);
    });
  }

  private find = (id: string | undefined) => this.annotations.find(annotation => annotation.id === id);

  private openAnnotation(annotation: BrowserAnnotation): void {
    // The stored rectangle may be outdated after scrolling or a new layout, so the card opens at
    // the present one.
    const rect = currentRect(annotation.anchor, annotation.capture);
    const isElement = annotation.anchor.kind === BrowserAnnotationAnchorKind.Element;
    const element = isElement ? resolveElement(annotation.anchor.selector) : undefined;
    this.open({ anchor: { ...annotation.anchor, rect }, annotation, element });
  }

  private open({ anchor, annotation, element }: OpenEditor): void {
    // Gives the previous element its look back before the new one is read, which matters when both
    // are the same element. Whatever was not saved is dropped.
    this.closeEditor();
    const isElement = anchor.kind === BrowserAnnotationAnchorKind.Element;
    const edit = element && isElement ? continueElementEdit(element, annotation?.elementEdit) : undefined;
    // The card gets this same `edit` object, and `previewEdit` and `save` read it from here.
    // `initialEdit` is therefore a deep copy, which later changes to `edit` cannot reach.
    this.editor = { anchor, annotation, element, edit, initialEdit: structuredClone(edit) };
    this.card.open(anchor, { comment: annotation?.comment ?? '', edit, isNew: !annotation });
    this.card.canSave = this.canSave();
    this.refreshEditor();
    this.card.focus();
  }

  private canSave = () => hasBrowserAnnotationContent(this.card.comment, this.editor?.edit);

  private previewEdit(): void {
    const { element, edit } = this.editor ?? {};
    if (element && edit) applyElementEdit(element, edit);
    this.card.canSave = this.canSave();
    this.refreshEditor();
  }

  private refreshEditor(): void {
    const { editor } = this;
    if (!editor || this.isCapturing) return;
    const { anchor, annotation, element } = editor;
    const rect = element?.isConnected ? rectOf(element) : currentRect(anchor, annotation?.capture);
    this.layer.showHighlight(rect);
    const offset = markerOffset(rect);
    // A saved annotation already has its own marker, so only a new one gets a pending marker.
    this.layer.showPendingMarker(annotation ? undefined : { x: rect.x + offset.x, y: rect.y + offset.y });
    this.card.place(rect);
  }

  private deleteEdited(): void {
    const { annotation, element, edit } = this.editor ?? {};
    if (!annotation) return;
    // The open edit may touch more than the saved one, so it is the one to undo. Without an
    // element at hand the saved edit is undone through its selector.
    if (element && edit) restoreElementEdit(element, edit);
    else this.undoEdit(annotation);
    // Renumbers by position: of the orders 0, 1, 2, deleting 1 leaves 0 and turns 2 into 1.
    this.annotations = this.annotations
      .filter(other => other !== annotation)
      .map((other, order) => (other.order === order ? other : { ...other, order }));
    // The element has just been restored; without `keepLook` the deleted edit would come back from
    // `initialEdit`.
    this.closeEditor({ keepLook: true });
    this.tellChanged();
  }

  /** Replaces the list. The page then looks as the new one says. */
  private adopt(annotations: BrowserAnnotation[]): void {
    // Undoing goes before applying. If an edit of colour and size is replaced by one of colour
    // alone, the old size would otherwise linger. An annotation missing from the new list has no
    // successor, so its edit is undone too.
    for (const annotation of this.annotations) {
      const successor = annotations.find(({ id }) => id === annotation.id);
      if (!sameElementChanges(successor?.elementEdit, annotation.elementEdit)) this.undoEdit(annotation);
    }
    this.annotations = [...annotations];
    const { editor } = this;
    // Becomes undefined if the new list lacks it; saving then adds a new annotation with a new id.
    if (editor?.annotation) editor.annotation = this.find(editor.annotation.id);
    for (const { anchor, elementEdit } of annotations) {
      const element = elementEdit && resolveElement(anchor.selector);
      // What is being edited shows the user's latest try.
      if (element && element !== editor?.element) applyElementEdit(element, elementEdit);
    }
  }

  private undoEdit({ anchor, elementEdit }: BrowserAnnotation): void {
    const element = elementEdit && resolveElement(anchor.selector);
    if (element) restoreElementEdit(element, elementEdit);
  }

  private drawMarkers(): void {
    const inOrder = this.annotations.toSorted((a, b) => a.order - b.order);
    this.layer.showMarkers(
      inOrder.map(annotation => ({
        title: annotation.comment,
        point: resolveBrowserAnnotationMarkerViewportPoint(annotation.anchor, annotation.capture, pageScroll()),
        // The list may have been replaced since the markers were drawn, so the annotation is
        // looked up again by its id.
        onClick: () => this.openAnnotation(this.find(annotation.id) ?? annotation),
      })),
    );
  }

  /** Leaves only the outlined target over the page, and answers when the browser has drawn that. */
  private prepareCapture({ annotationId, requestId }: BrowserAnnotationGuestMessage): void {
    // Set first, since it keeps `redraw` from removing the highlight and `refreshEditor` from
    // showing the pending marker again.
    this.isCapturing = true;
    this.card.element.hidden = true;
    this.layer.showPendingMarker(undefined);
    this.layer.markersHidden = true;
    const annotation = this.find(annotationId);
    // For an id that is not in the list no answer is sent; `ResumeAfterCapture` ends the state
    // either way.
    if (!annotation) return;
    const rect: BrowserAnnotationRect = currentRect(annotation.anchor, annotation.capture);
    this.layer.showHighlight(rect);
    const answer = () => {
      const capture: BrowserAnnotationCapture = captureFor(rect);
      this.tell(BrowserAnnotationGuestEventType.CaptureReady, { requestId, annotationId, capture });
    };
    // The first callback still runs before the changes are painted. By the second one that frame
    // has been drawn.
    requestAnimationFrame(() => requestAnimationFrame(answer));
  }

  private resumeAfterCapture(): void {
    // Must come before `refreshEditor`, which does nothing during a capture.
    this.isCapturing = false;
    this.layer.showHighlight(undefined);
    this.layer.markersHidden = false;
    if (!this.editor) return;
    this.card.element.hidden = false;
    this.refreshEditor();
    this.returnFocus();
  }

  private tellChanged(): void {
    this.drawMarkers();
    this.tell(BrowserAnnotationGuestEventType.Changed, { annotations: this.annotations });
  }

  private tell(type: BrowserAnnotationGuestMessage['type'], payload: EventPayload = {}): void {
    const { protocolVersion, browserTabId, documentId, navigationVersion, batchId } = this.start;
    const identity = { protocolVersion, browserTabId, documentId, navigationVersion, batchId };
    // The payload comes last, so its fields win over the common ones.
    this.report({ ...identity, type, revision: this.revision, ...payload });
  }
}

/** `crypto.randomUUID` is missing on pages that came without encryption. */
function createId(): string {
  // Gives 32 hexadecimal digits. The padding keeps the length fixed: a byte of 10 becomes `0a`.
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');
}
