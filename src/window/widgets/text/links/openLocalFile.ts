/*
 * Asks the desktop shell to open a path or to show it in its folder, and tries a second path when
 * the first fails. The second one joins the link's text to the nearest earlier link of the same
 * text that looks like a directory. When no attempt succeeds or a call throws, the error is logged
 * and a toast tells the user.
 */
import type { ShellOpenResult } from '@shared/app/bridge';
import { t } from '@window/services/i18n';
import { showShellFailureToast } from '@window/services/localFileActions';
import { showErrorToast } from '@window/services/windowEvents';
import { isLikelyLocalFilePath, looksLikeDirectory, pathOfAddress } from './addresses';
import type { LocalPathResolver } from './localPaths';

interface LocalFile {
  path: string;
  /** What the link says, often the bare name. */
  text: string;
  /**
   * Its place among the links of the text decides which directory the fallback takes.
   */
  link: HTMLAnchorElement;
  resolve?: LocalPathResolver;
}

export async function openLocalFile(file: LocalFile): Promise<void> {
  const { openPath } = window.desktopBridge.shell;
  try {
    const result = await openPath(file.path);
    if (result?.success) return;
    const fallback = findFallbackPathFromContext(file.link, file.text, file.resolve);
    if (!fallback) {
      console.error('Failed to open file:', file.path, errorOf(result));
      showShellFailureToast(result, 'openFileFailed');
      return;
    }
    const second = await openPath(fallback);
    if (second?.success) return;
    console.error('Failed to open file (fallback):', fallback, errorOf(second));
    showShellFailureToast(second, 'openFileFailed');
  } catch (error) {
    console.error('Failed to open file:', file.path, error);
    showErrorToast(t('openFileFailed'));
  }
}

export async function revealLocalFile({ path, text, link, resolve }: LocalFile): Promise<void> {
  // Kept outside `reveal`, so that the toast reports the last attempt.
  let result: ShellOpenResult | undefined;
  const reveal = async (place: string) => {
    result = await window.desktopBridge.shell.showItemInFolder(place);
    if (!result?.success) console.error('Failed to show item in folder:', place, errorOf(result));
    return result?.success === true;
  };
  try {
    if (await reveal(path)) return;
    const fallback = findFallbackPathFromContext(link, text, resolve);
    // Trying the same path again would only repeat the call that has just failed.
    if (fallback && fallback !== path && (await reveal(fallback))) return;
    showShellFailureToast(result, 'showInFolderFailed');
  } catch (error) {
    console.error('Failed to show item in folder:', path, error);
    showErrorToast(t('showInFolderFailed'));
  }
}

const errorOf = (result?: ShellOpenResult) => (result && !result.success ? result.error : undefined);

/** Agents often list bare file names below a link to their directory, so look there too. */
export function findFallbackPathFromContext(
  link: HTMLAnchorElement,
  fileName: string,
  resolve?: LocalPathResolver,
): string | undefined {
  // Only a bare name can be joined to a directory, so a blank text or one with a separator gives
  // no fallback.
  const name = fileName.trim();
  const text = link.closest('.markdown-content');
  if (!name || /[\\/]/.test(name) || !text) return undefined;
  const links = [...text.querySelectorAll('a')];
  // After a link to `/proj/src/`, one that says `a.ts` gives `/proj/src/a.ts`. A link that is not
  // in the list has the index -1, which is raised to 0, so that no link counts as earlier.
  const directory = links
    .slice(0, Math.max(0, links.indexOf(link)))
    .map(earlier => getLocalPathFromLink(earlier.getAttribute('href'), earlier.textContent, resolve))
    .findLast(path => path && looksLikeDirectory(path));
  return directory && `${directory.replace(/[\\/]+$/, '')}/${name}`;
}

export function getLocalPathFromLink(
  address: string | null,
  text: string,
  resolve?: LocalPathResolver,
): string | undefined {
  if (!address) return undefined;
  const resolved = resolve?.(address, text);
  if (resolved) return resolved;
  return isLikelyLocalFilePath(address) ? pathOfAddress(address) || undefined : undefined;
}
