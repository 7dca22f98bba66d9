import { safeDecode } from '@shared/url';
import { stripFileProtocol, stripHashAndQuery } from './addresses';

/** Returns the local path behind a link's address and text, if any. */
export type LocalPathResolver = (address: string, text: string) => string | undefined;

const isAbsolute = (path: string) => /^(?:\/|[a-z]:[\\/])/i.test(path);

/** Resolves relative links from a directory. A trailing slash is kept, since it marks directories. */
export const createDirectoryResolver =
  (directory: string): LocalPathResolver =>
  address => {
    const path = normalizeLocalPath(address);
    if (!path) return undefined;
    const full = joinLocalPath(directory, path);
    return path.endsWith('/') && !full.endsWith('/') ? `${full}/` : full;
  };

/** For the text of a file: its links start where the file lies. */
export function createMarkdownFileResolver(filePath = ''): LocalPathResolver | undefined {
  const directory = /^.*[\\/]/.exec(filePath)?.[0];
  return directory ? createDirectoryResolver(directory) : undefined;
}

/** Returns nothing for addresses that are not paths. */
export function normalizeLocalPath(address: string): string | undefined {
  const text = stripHashAndQuery(address.trim());
  if (!text) return undefined;
  const isDrivePath = /^[a-z]:[\\/]/i.test(text);
  if (!isDrivePath && /^(?!(?:file|localfile):)[a-z][a-z\d+.-]*:/i.test(text)) return undefined;
  const path = stripFileProtocol(text)
    .replace(/^file:(?=\/)/, '')
    .replace(/^\/(?=[a-z]:)/i, '');
  return safeDecode(path).replaceAll('\\', '/');
}

export function joinLocalPath(directory: string, path: string): string {
  return normalizeDotSegments(isAbsolute(path) ? path : `${directory.replace(/[\\/]+$/, '')}/${path}`);
}

export function normalizeDotSegments(path: string): string {
  const text = path.replaceAll('\\', '/');
  const [prefix] = /^(?:[a-z]:\/|\/)?/i.exec(text)!;
  const kept: string[] = [];
  for (const segment of text.slice(prefix.length).split('/')) {
    if (segment === '' || segment === '.') continue;
    if (segment !== '..') kept.push(segment);
    else if (kept.length > 0 && kept.at(-1) !== '..') kept.pop();
    else if (!prefix) kept.push(segment);
  }
  return prefix + kept.join('/');
}
