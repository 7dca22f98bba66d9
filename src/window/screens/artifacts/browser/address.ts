import { WEB_SEARCH_BASE_URL } from '@shared/serviceAddresses';

export const BrowserPageUrl = { Blank: 'about:blank' } as const;

const LOCAL_ADDRESS = /^(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\]|::1)(?::\d+)?(?:\/.*)?$/is;
const DOMAIN_ADDRESS = /^[\w.-]+\.[a-z]{2,}(?::\d+)?(?:\/.*)?$/is;

/** Returns what to open for the text in the address field. What is no address is searched for on the web. */
export function normalizeBrowserUrl(text: string): string | undefined {
  const typed = text.trim();
  if (!typed) return undefined;
  if (/^(?:https?|file):\/\//i.test(typed)) return typed;
  if (LOCAL_ADDRESS.test(typed)) return `http://${typed}`;
  if (DOMAIN_ADDRESS.test(typed)) return `https://${typed}`;
  return `${WEB_SEARCH_BASE_URL}/search?q=${encodeURIComponent(typed)}`;
}

export function getBrowserTitleBaseName(address = ''): string {
  const text = address.trim();
  let path: string;
  try {
    path = decodeURIComponent(new URL(text).pathname) || text;
  } catch {
    path = text.replace(/[?#].*$/s, '');
  }
  return (
    path
      .replace(/^file:\/\//i, '')
      .split(/[\\/]/)
      .at(-1) ?? ''
  );
}

/** Returns an empty text for a title that only repeats the address. */
export function normalizeBrowserPageTitle(title: string, pageUrl: string, address: string): string {
  const shown = title.trim();
  const lower = (text: string) => text.trim().toLowerCase();
  const names = [pageUrl, address].map(getBrowserTitleBaseName).map(lower);
  if ([pageUrl, address].map(lower).concat(names).includes(lower(shown))) return '';
  const isPath = /[\\/]/.test(shown) && names.includes(lower(getBrowserTitleBaseName(shown)));
  return isPath ? '' : shown;
}

interface PreviewedFile {
  filePath: string;
  previewUrl: string;
}

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1);
const previewFolderOf = ({ previewUrl }: PreviewedFile) => folderOf(previewUrl.replace(/[?#].*$/, ''));

/** Returns the file to whose preview a page belongs. */
export function findPreviewedFile<File extends PreviewedFile>(url: string, files: readonly File[]): File | undefined {
  if (!URL.canParse(url)) return undefined;
  const { origin } = new URL(url);
  const ofSite = files.filter(({ previewUrl }) => new URL(previewUrl).origin === origin);
  return ofSite.find(file => url.startsWith(previewFolderOf(file))) ?? ofSite.at(-1);
}

/** Pages of a file's preview are shown with the path of their file. */
export function getBrowserAddressForUrl(url: string, files: readonly PreviewedFile[]): string {
  const file = findPreviewedFile(url, files);
  if (!file) return url;
  const folder = previewFolderOf(file);
  if (!url.startsWith(folder)) return file.filePath;
  return folderOf(file.filePath.replaceAll('\\', '/')) + decodeURI(url.slice(folder.length).replace(/[?#].*$/, ''));
}
