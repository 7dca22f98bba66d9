/*
 * Writes an error into a self-contained page and opens it in a browser with a user directory of
 * its own. The directory lasts as long as that browser and is then deleted. Neither a failed start
 * nor a failed deletion reaches the caller.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser, type BrowserSettings, isHeadless } from '../browser/browser';
import { drawProfile } from '../browser/browsers';
import { escapeXml } from '../escapeXml';

/**
 * Shows an error on a page that works without the program's directory and server. Resolves when the user closes it, or
 * at once if no page can be shown.
 */
export async function showErrorPage(title: string, text: string, button: string): Promise<void> {
  // Without a visible window, nobody could read the page or press its button.
  if (isHeadless()) return;
  const html = `<!doctype html><meta charset="utf-8"><title>${escapeXml(title)}</title><style>
:root { color-scheme: light dark; font: 14px/22px system-ui, sans-serif }
body { margin: 0; padding: 28px; box-sizing: border-box; height: 100vh; display: flex; flex-direction: column;
  background: light-dark(#f8f9fb, #0f1117); color: light-dark(#1b1f2a, #e8eaf0) }
h1 { font-size: 18px; margin: 0 0 12px }
p { margin: 0; flex: 1; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; user-select: text }
button { align-self: end; margin-top: 20px; padding: 8px 22px; border: 0; border-radius: 8px; font: inherit;
  background: light-dark(#2457d6, #7ea2ff); color: light-dark(#fff, #0f1117) }
</style><h1>${escapeXml(title)}</h1><p>${escapeXml(text)}</p><button autofocus onclick="window.close()">${escapeXml(button)}</button>`;
  // Base64 spares the page any escaping for the URL: the `#` of a colour would otherwise begin the
  // fragment.
  const url = `data:text/html;charset=utf-8;base64,${Buffer.from(html).toString('base64')}`;
  const userData = mkdtempSync(join(tmpdir(), 'error-'));
  const settings: BrowserSettings = {
    ...{ userData, profile: drawProfile(), passing: true, resolverRule: undefined },
    ...{ direct: true, scheme: 'system' },
  };
  // A failed start becomes undefined, so the wait is skipped and the directory is still deleted.
  const browser = await Browser.start(settings, url, { x: 120, y: 120, width: 560, height: 320 }).catch(
    () => undefined,
  );
  await browser?.ended;
  // Comes after the end of the browser, which uses the directory while it runs.
  await rm(userData, { recursive: true, force: true }).catch(() => undefined);
}
