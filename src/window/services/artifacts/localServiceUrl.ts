const OPENING = /^[\s"'`<([{（【《“‘]+/;
const CLOSING = /[\s"'`<>.,;:!?，。；：！？、）】》”’]$/;
const PAIRS: Record<string, string> = { ')': '(', ']': '[', '}': '{' };

/** An address as prose has it, without what surrounds it. */
export function trimLocalServiceUrl(text: string): string {
  let url = text.replace(OPENING, '');
  while (CLOSING.test(url) || closesNothing(url)) url = url.slice(0, -1);
  return url;
}

/** A bracket at the end belongs to the address only if it was opened there. */
function closesNothing(url: string): boolean {
  const opening = PAIRS[url.at(-1) ?? ''];
  return opening !== undefined && !url.includes(opening);
}

/** The same for every way of writing one address. */
export function normalizeLocalServiceUrlForDedup(text: string): string {
  const url = text.trim();
  if (!URL.canParse(url)) return url.toLowerCase();
  const { protocol, host, pathname, search, hash } = new URL(url);
  const path = pathname === '/' ? pathname : pathname.replace(/\/+$/, '');
  return `${protocol}//${host.toLowerCase()}${path}${search}${hash}`;
}
