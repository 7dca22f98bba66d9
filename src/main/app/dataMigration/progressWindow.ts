/*
 * Opens a small window of fixed size, centred on the first work area, with a page built entirely
 * from one string. The texts are looked up and escaped beforehand, and the spinner is pure CSS, so
 * the page works without scripts or requests.
 */
import { escapeHtml } from '@shared/escapeHtml';
import type { Shell, ShellWindow } from '@shell/types';
import { t } from '../texts';

const SIZE = { width: 440, height: 300 };
/**
 * Used for the window itself and again in the page's style, so that both have the same colour
 * before and after the page is drawn.
 */
const BACKGROUNDS = { light: '#F8F9FB', dark: '#0F1117' };

/** Shows that a restore is at work. The page needs nothing of the program, because all services are stopped. */
export function showDataMigrationRestoreProgressWindow({ windows, screen }: Shell): ShellWindow {
  const title = t('dataMigrationRestoreProgressTitle');
  const [area] = screen.workAreas();
  // With a work area at 0,25 of 1440 by 875, x is (1440 - 440) / 2 = 500 and y is 25 + 287.5,
  // rounded to 313. Without any work area the window goes to 0,0.
  return windows.create({
    bounds: {
      x: area ? Math.round(area.x + (area.width - SIZE.width) / 2) : 0,
      y: area ? Math.round(area.y + (area.height - SIZE.height) / 2) : 0,
      ...SIZE,
    },
    fixedSize: true,
    title,
    html: buildPage(title, t('dataMigrationRestoreProgressDesc'), t('dataMigrationRestoreProgressWarning')),
    background: BACKGROUNDS[screen.dark ? 'dark' : 'light'],
    profile: 'fresh',
  });
}

function buildPage(...texts: [title: string, description: string, warning: string]): string {
  // The texts go into markup, so characters such as "<" must be escaped first. The order of the
  // three has to match the parameter tuple.
  const [title, description, warning] = texts.map(escapeHtml);
  return `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline';">
<title>${title}</title>
<style>
:root { color-scheme: light dark; font: 14px/22px system-ui, sans-serif }
body { box-sizing: border-box; min-height: 100vh; margin: 0; padding: 24px; display: grid; place-content: center;
  justify-items: center; text-align: center; background: light-dark(${BACKGROUNDS.light}, ${BACKGROUNDS.dark});
  color: light-dark(#1b1f2a, #e8eaf0) }
.ring { width: 32px; height: 32px; box-sizing: border-box; border-radius: 50%; border: 3px solid light-dark(#d9deea, #2a3040);
  border-top-color: light-dark(#2457d6, #7ea2ff); animation: turn 0.9s linear infinite }
@keyframes turn { to { transform: rotate(1turn) } }
h1 { margin: 16px 0 4px; font-size: 17px }
p { margin: 0; max-width: 360px }
.warning { margin-top: 16px; padding: 8px 12px; border-radius: 8px; background: light-dark(#fdf1d8, #3a2f14);
  color: light-dark(#7a4b00, #f5cf85) }
</style>
<div class="ring"></div>
<h1>${title}</h1>
<p role="status">${description}</p>
<p class="warning">${warning}</p>`;
}
