/*
 * Turns a request for a file dialog, a message box or an error into the user's answer. File
 * dialogs and message boxes go to the page of a window as a numbered request, and the page answers
 * by that number; until then, it may list and create folders under it. A map of pending numbers
 * links the sender with the handlers of the page's calls. An error takes another way, through a
 * browser started for it, and so needs no open window.
 */
import type { Off, Shell, ShellWindow } from '../types';
import type { BrowserWindow } from '../window/window';
import type { Windows } from '../window/windows';
import { DIALOG, type DialogRequest, type FileDialogKind, ShellCall } from '../wire';
import { showErrorPage } from './errorPage';
import { createFolder, findPlaces, listFolder, startOf } from './folders';
import { dialogTexts, type Language } from './texts';

/**
 * Spreads `Omit` over the union: applied to `DialogRequest` directly, it would keep only the
 * fields that its kinds have in common.
 */
type Wanted = DialogRequest extends infer R ? (R extends DialogRequest ? Omit<R, 'id' | 'texts'> : never) : never;

const TITLES = { file: 'openFile', files: 'openFiles', directory: 'openDirectory', save: 'saveFile' } as const;

/** Shows dialogs. The page of the window that asks draws them. */
export class Dialogs {
  private windows: Windows;
  private language: () => Language;
  private downloads: () => string;
  /**
   * The resolvers of the dialogs still open. An id that is not in here counts as closed, so a late
   * answer falls on nothing.
   */
  private waiting = new Map<number, (answer: unknown) => void>();
  private lastId = 0;

  constructor(windows: Windows, language: () => Language, downloads: () => string) {
    this.windows = windows;
    this.language = language;
    this.downloads = downloads;
    windows.onCall(ShellCall.DialogAnswer, (_window, [id, answer]) => this.waiting.get(id as number)?.(answer));
    // A page can list folders only while it shows a dialog.
    windows.onCall(ShellCall.ListFolder, (_window, [id, path]) => this.during(id) && listFolder(String(path)));
    windows.onCall(
      ShellCall.CreateFolder,
      (_window, [id, parent, name]) => this.during(id) && createFolder(String(parent), String(name)),
    );
  }

  open: Shell['dialogs']['open'] = async ({ owner, title, kind, filters, startPath }) =>
    (await this.askForFiles(owner, kind, title, filters, startPath)) ?? [];

  save: Shell['dialogs']['save'] = async ({ owner, title, path, filters }) =>
    (await this.askForFiles(owner, 'save', title, filters, path))?.[0];

  message: Shell['dialogs']['message'] = async ({ owner, type, title, message, buttons }) => {
    const answer = await this.show(owner, { kind: 'message', type, title, message, buttons });
    // Any answer but a number, such as the undefined of a closed page, counts as the button at
    // index 0.
    return { response: typeof answer === 'number' ? answer : 0, checkboxChecked: false };
  };

  error: Shell['dialogs']['error'] = async (title, text) => {
    console.error(`${title}\n${text}`);
    await showErrorPage(title, text, dialogTexts(this.language()).ok!);
  };

  private async askForFiles(
    owner: ShellWindow | undefined,
    kind: FileDialogKind,
    title: string | undefined,
    filters: { name: string; extensions: string[] }[] = [],
    startPath: string | undefined,
  ): Promise<string[] | undefined> {
    const texts = dialogTexts(this.language());
    const places = findPlaces(texts, this.downloads());
    // An empty title gives way to the usual one of its kind as well, since `||` also replaces ''.
    const wanted = {
      kind,
      title: title || texts[TITLES[kind]]!,
      filters,
      start: startOf(startPath, kind === 'save'),
      places,
    };
    const answer = await this.show(owner, wanted);
    return Array.isArray(answer) ? answer.map(String) : undefined;
  }

  /** Returns undefined if the page is closed before the user has chosen. */
  private async show(owner: ShellWindow | undefined, wanted: Wanted): Promise<unknown> {
    const window = this.windows.drawable(owner);
    if (!window) throw new Error('A dialog needs an open window.');
    if (!window.visible || window.minimised) window.show();
    const id = ++this.lastId;
    const releases: Off[] = [];
    // The resolver is registered at once, before the request goes out, so an answer cannot come
    // too early.
    const answer = new Promise<unknown>(resolve => {
      this.waiting.set(id, resolve);
      releases.push(...whenGone(window, () => resolve(undefined)));
    });
    const request = { ...wanted, id, texts: dialogTexts(this.language()) } as DialogRequest;
    window.page.send(DIALOG, request);
    try {
      return await answer;
    } finally {
      // From here on `during` refuses the id, and the window keeps no listener of a finished
      // dialog.
      this.waiting.delete(id);
      for (const release of releases) release();
    }
  }

  /**
   * Throws instead of returning false, so that `&&` in the handlers yields the result of the
   * folder call or an error.
   */
  private during(id: unknown): true {
    if (!this.waiting.has(id as number)) throw new Error('This dialog is closed.');
    return true;
  }
}

/**
 * A navigation in place, such as a new hash, keeps the document and its dialog; so does one in an
 * inner frame.
 */
function whenGone({ page, on }: BrowserWindow, gone: () => void): Off[] {
  const leaves = ({ isMainFrame, isInPlace }: { isMainFrame: boolean; isInPlace: boolean }) => {
    if (isMainFrame && !isInPlace) gone();
  };
  return [page.on('navigating', leaves), page.on('ended', gone), on('closed', gone)];
}
