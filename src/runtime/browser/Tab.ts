/*
 * Turns the events of a page into short notes that wait until the agent's next look. The listeners
 * are attached on construction, so whatever the page did earlier goes unnoted. Dialogs are
 * answered on the spot by the current value of `acceptsDialogs`, and downloads are saved before
 * they are noted.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Dialog, Page } from 'playwright-core';
import type { NetworkRules } from './rules';

/**
 * When this many notes wait, further ones are dropped, so the earliest survive. Taking the notes
 * makes room again.
 */
const MAX_NOTES = 30;
const MAX_NOTE_CHARS = 500;

/** A page of the agent's browser, with what has happened there since the agent looked last. */
export class Tab {
  readonly id: string;
  readonly page: Page;
  /** Whether the next questions of the page are answered with yes. */
  acceptsDialogs = false;
  private notes: string[] = [];

  constructor(id: string, page: Page, rules: NetworkRules, downloads: string) {
    this.id = id;
    this.page = page;
    page.on('console', message => {
      if (message.type() === 'error') this.note(`Error on the console: ${message.text()}`);
    });
    page.on('pageerror', error => this.note(`Uncaught error: ${error.message}`));
    page.on('requestfailed', request => {
      const { errorText = 'failed' } = request.failure() ?? {};
      // Cancelled requests end like this, for instance when the page is left.
      if (errorText === 'net::ERR_ABORTED') return;
      // A refusal by the rules explains more than the network error, so it takes precedence.
      const refusal = URL.canParse(request.url()) && rules.refusalOf(new URL(request.url()).hostname);
      this.note(`Request failed: ${request.method()} ${request.url()}: ${refusal || errorText}`);
    });
    // An error status still completes the request, so `requestfailed` does not report it.
    page.on('response', response => {
      if (response.status() >= 400) {
        this.note(`Request failed: ${response.request().method()} ${response.url()}: status ${response.status()}`);
      }
    });
    page.on('dialog', dialog => this.answer(dialog));
    page.on('download', async download => {
      mkdirSync(downloads, { recursive: true });
      // Slashes become underscores, so "a/b.txt" adds no folder to the path.
      const path = join(downloads, `${Date.now()}-${download.suggestedFilename().replace(/[\\/]/g, '_')}`);
      await download.saveAs(path).then(
        () => this.note(`Downloaded: ${path}`),
        error => this.note(`Download failed: ${error.message}`),
      );
    });
  }

  takeNotes(): string[] {
    return this.notes.splice(0);
  }

  private note(text: string): void {
    if (this.notes.length < MAX_NOTES) this.notes.push(text.slice(0, MAX_NOTE_CHARS));
  }

  private async answer(dialog: Dialog): Promise<void> {
    // An open dialog blocks the page. Leaving it is always agreed to, and not noted.
    const accepts = this.acceptsDialogs || dialog.type() === 'beforeunload';
    await (accepts ? dialog.accept() : dialog.dismiss()).catch(() => undefined);
    if (dialog.type() === 'beforeunload') return;
    const words = accepts ? 'yes' : 'no; to answer with yes, repeat the call with accept: true';
    this.note(`The page asked (${dialog.type()}): "${dialog.message()}". Answered with ${words}.`);
  }
}
