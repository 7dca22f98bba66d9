/**
 * Holds the caller back until the images are decoded and the fonts are ready, or until three
 * seconds have passed. Failures count as finished, so one broken image cannot end the wait with an
 * error.
 */
const LAYOUT_WAIT_TIMEOUT_MS = 3_000;

/** Until the pictures and fonts have their sizes, but never for long. */
export async function waitForDocxLayout(container: HTMLElement): Promise<void> {
  const images = [...container.querySelectorAll('img')].map(image => image.decode().catch(() => undefined));
  const fonts = container.ownerDocument.fonts?.ready.catch(() => undefined);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const patience = new Promise(done => {
    timer = setTimeout(done, LAYOUT_WAIT_TIMEOUT_MS);
  });
  await Promise.race([Promise.all([...images, fonts]), patience]);
  clearTimeout(timer);
  if (images.length === 0) return;
  // Two frames let the browser lay out the decoded images before the caller measures anything.
  for (let i = 0; i < 2; i++) await new Promise(done => requestAnimationFrame(done));
}
