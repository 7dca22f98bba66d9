import {
  type BrowserAnnotationAnchor,
  BrowserAnnotationAnchorKind,
  type BrowserAnnotationElementEdit,
  BrowserAnnotationLimit,
  type BrowserAnnotationRect,
} from '@shared/cowork/browserAnnotations';
import { create, createIconButton } from './create';
import type { Labels } from './labels';
import { PropertyRows } from './PropertyRows';
import { CARD_WIDTH } from './styles';

const USUAL_HEIGHT = 116;
const MARGIN = 8;

interface CardActions {
  save(): void;
  cancel(): void;
  remove(): void;
  /** Called after every change of the comment or the look. */
  changed(): void;
}

/** The card in which the user writes a comment and changes the look of an element. */
export class EditorCard {
  readonly element: HTMLElement;
  private readonly commentField: HTMLTextAreaElement;
  private readonly settings: HTMLButtonElement;
  private readonly confirm: HTMLButtonElement;
  private readonly remove: HTMLButtonElement;
  private readonly save: HTMLButtonElement;
  private readonly bottom: HTMLElement;
  private readonly properties: HTMLElement;
  private readonly title = create('p', { className: 'title' });
  private readonly rows: PropertyRows;
  private edit: BrowserAnnotationElementEdit | undefined;
  private isNew = true;
  private expanded = false;

  constructor(labels: Labels, actions: CardActions) {
    this.rows = new PropertyRows(labels, (property, value) => {
      if (!this.edit) return;
      this.edit.current = { ...this.edit.current, [property]: value };
      actions.changed();
    });
    this.commentField = create('textarea', {
      className: 'comment',
      rows: 1,
      maxLength: BrowserAnnotationLimit.MaxCommentLength,
      placeholder: labels('placeholder'),
      ariaLabel: labels('placeholder'),
    });
    this.settings = createIconButton('settings', labels('settings'));
    this.confirm = createIconButton('confirm', labels('save'), 'confirm');
    this.remove = createIconButton('remove', labels('remove'));
    this.save = create('button', { type: 'button', className: 'text-button save' }, [labels('save')]);
    const cancel = create('button', { type: 'button', className: 'text-button' }, [labels('cancel')]);

    this.commentField.addEventListener('input', actions.changed);
    this.settings.addEventListener('click', () => this.setExpanded(!this.expanded));
    this.confirm.addEventListener('click', actions.save);
    this.save.addEventListener('click', actions.save);
    this.remove.addEventListener('click', actions.remove);
    cancel.addEventListener('click', actions.cancel);

    const top = create('div', { className: 'top' }, [this.settings, this.commentField, this.confirm]);
    this.properties = create('div', { className: 'properties' }, [this.title, this.rows.element]);
    const space = create('span', { className: 'space' });
    this.bottom = create('div', { className: 'bottom' }, [this.remove, space, cancel, this.save]);
    this.element = create('div', { className: 'editor create', hidden: true }, [top, this.properties, this.bottom]);
  }

  get comment(): string {
    return this.commentField.value;
  }

  /** Edits are written into the given record. */
  open(
    anchor: BrowserAnnotationAnchor,
    { comment, edit, isNew }: { comment: string; edit?: BrowserAnnotationElementEdit; isNew: boolean },
  ): void {
    this.edit = edit;
    this.isNew = isNew;
    this.commentField.value = comment;
    this.title.textContent = anchor.kind === BrowserAnnotationAnchorKind.Element ? anchor.tagName : anchor.kind;
    this.settings.disabled = !edit;
    if (edit) this.rows.fill(edit.current, edit.canEditText);
    this.element.hidden = false;
    this.setExpanded(false);
  }

  focus(): void {
    this.commentField.focus({ preventScroll: true });
  }

  close(): void {
    this.edit = undefined;
    this.isNew = true;
    this.commentField.value = '';
    // The browser would take the focus from a hidden field only later.
    this.commentField.blur();
    this.element.hidden = true;
  }

  set canSave(canSave: boolean) {
    this.save.disabled = !canSave;
    this.confirm.disabled = !canSave;
  }

  /** Puts the card beside the marker of its target, within the page's visible part. */
  place({ x, y, width, height }: BrowserAnnotationRect): void {
    const cardWidth = this.element.offsetWidth || CARD_WIDTH;
    const cardHeight = this.element.offsetHeight || USUAL_HEIGHT;
    const wantedLeft = x + Math.min(96, Math.max(18, 0.16 * width));
    const wantedTop = y + Math.min(32, Math.max(10, 0.28 * height));
    const left = Math.max(MARGIN, Math.min(innerWidth - cardWidth - MARGIN, wantedLeft));
    const fits = wantedTop + cardHeight <= innerHeight - MARGIN;
    const above = Math.min(y - cardHeight - MARGIN, innerHeight - cardHeight - MARGIN);
    const top = Math.max(MARGIN, fits ? wantedTop : above);
    this.element.style.transform = `translate(${left}px, ${top}px)`;
  }

  private setExpanded(expanded: boolean): void {
    this.expanded = expanded;
    const isLarge = expanded || !this.isNew;
    this.element.className = `editor ${this.isNew ? 'create' : 'edit'}${expanded ? ' expanded' : ''}`;
    this.settings.ariaExpanded = String(expanded);
    this.properties.hidden = !expanded;
    this.confirm.hidden = isLarge;
    this.bottom.hidden = !isLarge;
    this.remove.hidden = this.isNew;
    this.element.dispatchEvent(new Event('resize'));
  }
}
