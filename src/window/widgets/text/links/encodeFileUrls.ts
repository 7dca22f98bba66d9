/**
 * Agents write links to files as the disk names them, and a space in a path would end the link. Such addresses are
 * percent-encoded before the text is parsed.
 */
export function encodeFileUrlsInMarkdown(content: string): string {
  if (!content.includes('file://')) return content;
  let result = '';
  let cursor = 0;
  while (true) {
    const opening = content.indexOf('](', cursor);
    if (opening < 0) break;
    const start = opening + 2;
    const end = findMarkdownLinkEnd(content, start);
    if (end < 0) break;
    result += `${content.slice(cursor, start)}${encodeFileUrlDestination(content.slice(start, end))})`;
    cursor = end + 1;
  }
  return result + content.slice(cursor);
}

/** Position of the parenthesis that closes a link's address; -1 when the line ends before. */
export function findMarkdownLinkEnd(input: string, start: number): number {
  let depth = 1;
  for (let index = start; index < input.length; index += 1) {
    const char = input[index];
    if (char === '\n' || char === '\r') return -1;
    if (char === '\\') index += 1;
    else if (char === '(') depth += 1;
    else if (char === ')') depth -= 1;
    if (depth === 0) return index;
  }
  return -1;
}

export function encodeFileUrlDestination(destination: string): string {
  const [, before, address, after] = /^(\s*)([\s\S]*?)((?:\s+(?:"[^"]*"|'[^']*'))?\s*)$/.exec(destination)!;
  if (!/^<?file:\/\//i.test(address!)) return destination;
  const encoded = /^<.*>$/.test(address!) ? `<${encodeFileUrl(address!.slice(1, -1))}>` : encodeFileUrl(address!);
  return before + encoded + after;
}

/** What is encoded already stays as it is. */
const encodeFileUrl = (address: string) =>
  withoutEscapes(address)
    .replace(/%(?![\da-f]{2})/gi, '%25')
    .replace(/[\s<>\\]/g, encodeURIComponent)
    .replaceAll('(', '%28')
    .replaceAll(')', '%29');

/** A backslash before punctuation is an escape, except in Windows paths. */
const withoutEscapes = (address: string) =>
  /^file:\/+[a-z]:/i.test(address) ? address : address.replace(/\\(?=[!-/:-@[-`{-~])/g, '');
