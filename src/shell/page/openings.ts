/** Passes links that would open another page to `open`, and ignores dropped files that the page doesn't handle. */
export function keepPagesOut(open: (url: string) => void): void {
  // Relative addresses are resolved against the page first. Callers get null, as if the window had
  // been blocked.
  window.open = url => {
    if (url) open(new URL(url, location.href).href);
    return null;
  };

  const followElsewhere = (event: MouseEvent) => {
    // The composed path also finds links inside open shadow roots, where `target` would be the
    // host.
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement);
    if (!link?.href || link.hasAttribute('download') || event.defaultPrevented) return;
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    const wantsTab = link.target !== '' && link.target !== '_self' && link.target !== '_top';
    // Only web addresses count as leaving, so a plain click on a `mailto:` link stays with the
    // browser.
    const leaves = /^https?:$/.test(link.protocol) && link.origin !== location.origin;
    if (!wantsWindow && !wantsTab && !leaves) return;
    event.preventDefault();
    open(link.href);
  };
  addEventListener('click', followElsewhere);
  // The middle button fires `auxclick` rather than `click`, but so does the right one.
  addEventListener('auxclick', event => {
    if (event.button === 1) followElsewhere(event);
  });

  addEventListener('dragover', event => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
  // Otherwise the browser could open the dropped file in place of the page.
  addEventListener('drop', event => event.preventDefault());
}
