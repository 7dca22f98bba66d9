const OPENING = /^[\s"'`<([{（【《“‘]+/;
const CLOSING = /[\s"'`<>.,;:!?，。；：！？、）】》”’]$/;
const PAIRS: Record<string, string> = { ')': '(', ']': '[', '}': '{' };

/** Finds an address within a sentence, without the punctuation around it. */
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

/** Returns the same key for all spellings of one address. */
export function normalizeLocalServiceUrlForDedup(text: string): string {
  const url = text.trim();
  if (!URL.canParse(url)) return url.toLowerCase();
  const { protocol, host, pathname, search, hash } = new URL(url);
  const path = pathname === '/' ? pathname : pathname.replace(/\/+$/, '');
  return `${protocol}//${host.toLowerCase()}${path}${search}${hash}`;
}
