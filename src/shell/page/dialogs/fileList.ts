/*
 * Draws a folder's entries as a listbox and keeps its selection as row indexes. Clicks, arrow keys
 * and typed letters all end in `moveTo` or `toggle`, which change the chosen set and the current
 * row; `paint` then copies both to the DOM and reports the change. Entries, rows and indexes
 * belong together, so `show` replaces or resets them all at once.
 */
import type { FolderEntry } from '../../wire';
import { element } from './elements';

const FOLDER =
  'M2 5.5A1.5 1.5 0 0 1 3.5 4h3l2 2h6A1.5 1.5 0 0 1 16 7.5v6a1.5 1.5 0 0 1-1.5 1.5h-11A1.5 1.5 0 0 1 2 13.5z';
const FILE = 'M5 2h5l4 4v9a1 1 0 0 1-1 1H5a1 1 0 0 1-1-1V3a1 1 0 0 1 1-1zm5 0v4h4';

function icon(isFolder: boolean): SVGElement {
  const make = (name: string) => document.createElementNS('http://www.w3.org/2000/svg', name);
  const svg = make('svg');
  svg.setAttribute('viewBox', '0 0 18 18');
  svg.setAttribute('aria-hidden', 'true');
  svg.classList.toggle('folder', isFolder);
  const path = make('path');
  path.setAttribute('d', isFolder ? FOLDER : FILE);
  path.setAttribute('fill', isFolder ? 'currentColor' : 'none');
  path.setAttribute('stroke', 'currentColor');
  svg.append(path);
  return svg;
}

/**
 * Each unit covers ten powers of two: 1536 has a log2 of about 10.6, so step 1 and "1.5 KB". Zero
 * is raised to 1 for the logarithm alone and gives "0 B". One decimal appears only below 10 and
 * never for plain bytes; 20480 gives "20 KB".
 */
function size(bytes: number): string {
  const units = ['B', 'KB', 'MB', 'GB', 'TB'];
  const step = Math.min(Math.floor(Math.log2(Math.max(bytes, 1)) / 10), units.length - 1);
  return `${(bytes / 1024 ** step).toFixed(step && bytes / 1024 ** step < 10 ? 1 : 0)} ${units[step]}`;
}

/**
 * A longer pause than this starts a new search text, and lets Space toggle a row again.
 */
const TYPING_MS = 800;

export interface ListEvents {
  /** Called when the selection or the focused entry changes. */
  changed(): void;
  /** Called on a double click and on Enter. */
  activated(entry: FolderEntry): void;
  /** Called on Backspace. */
  left(): void;
}

/** Lists a folder's entries for selection by mouse or keyboard. */
export class FileList {
  readonly root: HTMLElement;
  private several: boolean;
  private events: ListEvents;
  private language: string;
  private entries: FolderEntry[] = [];
  private rows: HTMLElement[] = [];
  /**
   * Holds indexes into `entries`, which are valid only until the next `show`.
   */
  private chosen = new Set<number>();
  /**
   * The row that the keyboard moves from, or -1 before there is one.
   */
  private current = -1;
  private typed = '';
  /**
   * Minus infinity makes the first key start a new text, however early it comes.
   */
  private typedAt = Number.NEGATIVE_INFINITY;

  constructor(label: string, several: boolean, language: string, events: ListEvents) {
    this.several = several;
    this.events = events;
    this.language = language;
    this.root = element('div', {
      tabIndex: 0,
      '@role': 'listbox',
      '@aria-label': label,
      '@aria-multiselectable': several,
    });
    this.root.addEventListener('keydown', event => this.key(event));
    this.root.addEventListener('click', event => this.click(event));
    this.root.addEventListener('dblclick', event => {
      const entry = this.entries[this.rowOf(event)];
      if (entry) this.events.activated(entry);
    });
  }

  /**
   * Resets the selection without calling `changed`; only `paint` does that.
   */
  show(entries: FolderEntry[], nothing: string): void {
    const date = new Intl.DateTimeFormat(this.language, { dateStyle: 'medium' });
    this.entries = entries;
    this.chosen.clear();
    this.current = -1;
    this.rows = entries.map(({ name, isFolder, size: bytes, modified }, i) =>
      element(
        'div',
        { id: `entry-${i}`, '@role': 'option', '@aria-selected': false, title: name },
        icon(isFolder) as unknown as HTMLElement,
        element('span', {}, name),
        element('span', { className: 'quiet' }, isFolder ? '' : size(bytes)),
        element('span', { className: 'quiet' }, date.format(modified)),
      ),
    );
    this.root.replaceChildren(...(this.rows.length ? this.rows : [element('div', { className: 'nothing' }, nothing)]));
    this.root.removeAttribute('aria-activedescendant');
    this.root.scrollTop = 0;
  }

  get selected(): FolderEntry[] {
    // A set keeps the order of insertion, so toggling row 5 and then row 2 needs the sort to come
    // out in the order shown.
    return [...this.chosen].sort((a, b) => a - b).map(i => this.entries[i]!);
  }

  select(name: string): void {
    const i = this.entries.findIndex(entry => entry.name === name);
    if (i >= 0) this.moveTo(i);
  }

  private rowOf(event: Event): number {
    // Outside a row `closest` gives null, which `indexOf` turns into -1. Both click handlers then
    // find nothing to act on.
    return this.rows.indexOf((event.target as Element).closest('[role=option]') as HTMLElement);
  }

  private click(event: MouseEvent): void {
    const i = this.rowOf(event);
    if (i < 0) return;
    if (this.several && (event.ctrlKey || event.metaKey)) this.toggle(i);
    else this.moveTo(i, event.shiftKey);
  }

  private key(event: KeyboardEvent): void {
    // A page is one row less than fits, at 28 pixels a row as in the stylesheet: a height of 280
    // moves by 9. The minimum of 1 keeps the keys working in a very low list.
    const page = Math.max(1, Math.floor(this.root.clientHeight / 28) - 1);
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -1e9,
      End: 1e9,
    };
    // Home and End overshoot on purpose, as `moveTo` clamps the result. With no current row,
    // ArrowDown goes from -1 to row 0.
    const step = steps[event.key];
    if (step !== undefined) this.moveTo(this.current + step, event.shiftKey);
    else if (event.key === 'Enter' && this.entries[this.current]) this.events.activated(this.entries[this.current]!);
    else if (event.key === 'Backspace') this.events.left();
    else if (event.key === ' ' && this.several && performance.now() - this.typedAt > TYPING_MS)
      this.toggle(this.current);
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) this.type(event.key);
    else return;
    // Reached only for keys handled above; others, such as Tab, keep their default action.
    event.preventDefault();
  }

  /** Selects the first entry that starts with the letters typed in quick succession. */
  private type(key: string): void {
    const now = performance.now();
    // "a" and "b" in quick succession search for "ab"; after a pause, "b" stands alone. The time
    // is renewed even without a match, so a failed text keeps growing until the user pauses.
    this.typed = (now - this.typedAt > TYPING_MS ? '' : this.typed) + key.toLocaleLowerCase();
    this.typedAt = now;
    const i = this.entries.findIndex(({ name }) => name.toLocaleLowerCase().startsWith(this.typed));
    if (i >= 0) this.moveTo(i);
  }

  private toggle(i: number): void {
    // Space passes -1 when no row is current yet.
    if (i < 0) return;
    // `delete` returns false if the row wasn't chosen, which is when it must be added.
    if (!this.chosen.delete(i)) this.chosen.add(i);
    this.current = i;
    this.paint();
  }

  private moveTo(wanted: number, extending = false): void {
    // In an empty list the upper bound is -1, so the next line returns before anything changes.
    const i = Math.min(Math.max(wanted, 0), this.entries.length - 1);
    if (i < 0) return;
    if (!this.several || !extending) this.chosen.clear();
    // Extending runs from the current row in either direction: from row 3 to row 6 it adds 3, 4, 5
    // and 6 to what is chosen. Otherwise the range is just the target row.
    const from = this.several && extending && this.current >= 0 ? this.current : i;
    for (let n = Math.min(from, i); n <= Math.max(from, i); n++) this.chosen.add(n);
    this.current = i;
    this.paint();
  }

  private paint(): void {
    for (const [i, row] of this.rows.entries()) {
      row.setAttribute('aria-selected', String(this.chosen.has(i)));
      row.classList.toggle('current', i === this.current);
    }
    // The focus stays on the list itself, so this id, set in `show`, tells assistive technology
    // which row is current.
    this.root.setAttribute('aria-activedescendant', `entry-${this.current}`);
    this.rows[this.current]?.scrollIntoView({ block: 'nearest' });
    this.events.changed();
  }
}
