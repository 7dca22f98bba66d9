import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { ensureExtension } from '@main/ground/zipFile';
import type { CaptureRect, SaveAnswer } from '@shared/cowork/bridge';
import { trimmedText } from '@shared/cowork/text';
import type { Page, Shell } from '@shell/types';
import { saveAs } from './saveAs';

const DEFAULT_NAME = 'session-export.png';

/** Returns whole numbers that are not negative, or nothing if the area is empty. */
export function normalizeCaptureRect(rect?: Partial<CaptureRect>): CaptureRect | undefined {
  const clean = (value: unknown) => (typeof value === 'number' ? Math.max(0, Math.round(value) || 0) : 0);
  const area = { x: clean(rect?.x), y: clean(rect?.y), width: clean(rect?.width), height: clean(rect?.height) };
  return area.width > 0 && area.height > 0 ? area : undefined;
}

/** Takes a picture of a part of the window's page. */
export async function capture(page: Page, rect?: Partial<CaptureRect>) {
  const area = normalizeCaptureRect(rect);
  if (!area) throw new Error('Capture rect is required');
  return { area, png: await page.capture(area) };
}

export function decodePng(pngBase64: unknown): Buffer {
  const text = trimmedText(pngBase64);
  if (!text) throw new Error('Image data is required');
  const png = Buffer.from(text, 'base64');
  if (png.length === 0) throw new Error('Invalid image data');
  return png;
}

export function savePngWithDialog(
  shell: Shell,
  page: Page,
  png: Uint8Array,
  defaultFileName?: string,
): Promise<SaveAnswer> {
  const name = getDefaultExportImageName(defaultFileName);
  const file = { title: 'Export Session Image', name, kind: 'PNG Image', extension: 'png' };
  return saveAs(shell, page, file, async chosen => {
    const output = ensureExtension(chosen, '.png');
    await writeFile(output, png);
    return output;
  });
}

/** The proposed name must not lead to another folder. */
export function getDefaultExportImageName(defaultFileName?: string): string {
  const name = path.win32.basename(trimmedText(defaultFileName));
  return name && !/^\.+$/.test(name) ? ensureExtension(name, '.png') : DEFAULT_NAME;
}
