import { APP_ATTENTION_BADGE_COLOR } from '@main/ground/constants';
import type { Shell } from '@shell/types';
import { t } from '../texts';

const MOST = 99;

/** Returns a function that shows how many tasks are done: as a badge in the Dock, or on the button in the taskbar. */
export function createCountBadge(attention: Shell['attention'], platform = process.platform) {
  return (count: number): void => {
    if (platform === 'darwin') attention.badge(count ? `${count}` : '');
    if (platform !== 'win32') return;
    attention.overlay(count ? drawBadge(count) : null, count ? t('taskCompletionOverlayDescription') : '');
    attention.flash(count > 0);
  };
}

function drawBadge(count: number): string {
  const label = count > MOST ? `${MOST}+` : `${count}`;
  const size = label.length > 2 ? 12 : 18;
  const font = `font-family="-apple-system, BlinkMacSystemFont, Segoe UI, sans-serif" font-weight="600" font-size="${size}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="32" height="32">
<circle cx="16" cy="16" r="15" fill="${APP_ATTENTION_BADGE_COLOR}"/>
<text x="16" y="21" text-anchor="middle" fill="#ffffff" ${font}>${label}</text>
</svg>`;
}
