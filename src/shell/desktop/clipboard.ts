import type { WindowPage } from '../window/page';

/** Writes to the clipboard through one of our pages. */
export function createClipboard(findPage: () => WindowPage | undefined) {
  const write = async (script: string) => {
    const page = findPage();
    if (!page) throw new Error('Copying needs an open window.');
    await page.runFocused(script);
  };
  return {
    text: (text: string) => write(`navigator.clipboard.writeText(${JSON.stringify(text)})`),
    image: (bytes: Uint8Array) => write(`(${copyImage})(${JSON.stringify(Buffer.from(bytes).toString('base64'))})`),
  };
}

/** Runs in the page. Draws the image first, because the clipboard only accepts PNG. */
async function copyImage(base64: string): Promise<void> {
  const bytes = Uint8Array.from(atob(base64), sign => sign.charCodeAt(0));
  const bitmap = await createImageBitmap(new Blob([bytes]));
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  const png = await canvas.convertToBlob({ type: 'image/png' });
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
}
