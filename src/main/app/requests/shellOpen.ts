/*
 * Passes paths, links and page text from the window to the system, to be opened by its default
 * program or by one that the window names. Paths go through `normalizeWindowsShellPath` before
 * use. Actions that throw run inside `attempt`, which turns the error into a result, while
 * `showItemInFolder` and `openPath` catch for themselves to give other reasons.
 */
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import { runCommand } from '@main/ground/runCommand';
import { type ShellOpenResult, shell as shellMembers } from '@shared/app/bridge';
import type { Shell } from '@shell/types';
import { ShellApps, sanitizeShellGetBrowserAppsInput } from '../shellApps/discovery';
import { openFileWithApp, openUrlWithApp } from '../shellApps/launch';
import {
  getFailedShellPathStatus,
  getFileAccessFailureReason,
  normalizeWindowsShellPath,
} from '../shellApps/shellPaths';
import { t } from '../texts';

/** Other schemes can start programs, and pages can contain any link. */
const EXTERNAL_SCHEMES = ['http:', 'https:', 'mailto:', 'tel:'];

/** Opens files, folders and addresses outside the program. */
export function registerShellRequests({ answer, handle }: MainBridge, shell: Shell) {
  // One finder serves both lookups below, while `launcher` carries what the two launch functions
  // need to start a program.
  const apps = new ShellApps(shell, runCommand);
  const launcher = { shell, run: runCommand };

  answer(shellMembers.showItemInFolder, input => showItemInFolder(shell, input));
  answer(shellMembers.openPath, input => openPath(shell, input));
  answer(shellMembers.openExternal, url => attempt(() => openExternal(shell, url)));
  answer(shellMembers.openHtmlInBrowser, html => attempt(() => openHtml(shell, html)));
  answer(shellMembers.openPathWithApp, async (input, app) => {
    const file = normalizeWindowsShellPath(input);
    // Programs start whether or not their file is there.
    if (!fs.existsSync(file)) return getFailedShellPathStatus('open local path', file, t('shellNotOpened'));
    // The check above and the launch use the same normalised path, so a file that passed is the
    // one handed to the program.
    return attempt(() => openFileWithApp(file, app, launcher));
  });
  answer(shellMembers.openUrlWithApp, (url, app) => attempt(() => openUrlWithApp(url, app, launcher)));

  handle(shellMembers.getAppsForFile, 'Failed to find applications', async file => ({
    apps: await apps.getAppsForFile(normalizeWindowsShellPath(file)),
  }));
  handle(shellMembers.getBrowserApps, 'Failed to find browsers', async input => ({
    apps: await apps.getBrowserApps(sanitizeShellGetBrowserAppsInput(input)),
  }));
}

/**
 * Suits actions that report trouble by throwing. The reason is the same for every error, so a
 * caller that can tell causes apart builds its own result instead.
 */
async function attempt(open: () => Promise<void>): Promise<ShellOpenResult> {
  try {
    await open();
    return { success: true };
  } catch (error) {
    console.warn('[Shell] failed to open:', error);
    return { ...failure(error, 'Unknown error'), reason: 'open_failed' };
  }
}

export async function showItemInFolder(shell: Shell, input: unknown): Promise<ShellOpenResult> {
  try {
    const file = normalizeWindowsShellPath(input as string);
    try {
      // Looking at the path first lets a missing or unreadable file get a reason drawn from its
      // own error. A failure after this point ends in the outer catch and is reported as unknown.
      await fs.promises.stat(file);
    } catch (error) {
      console.warn('[Shell] failed to reveal local path because the path is not accessible:', file, error);
      return { ...failure(error, 'Unknown error'), reason: getFileAccessFailureReason(error) };
    }
    // The translated text becomes the error's message, and the system's own error stays attached
    // as its cause, so the warning below can still print it.
    await shell.desktop.reveal(path.resolve(file)).catch(cause => {
      throw new Error(t('shellFolderNotShown'), { cause });
    });
    return { success: true };
  } catch (error) {
    console.warn('[Shell] failed to reveal local path because the system request failed:', input, error);
    return { ...failure(error, 'Unknown error'), reason: 'unknown' };
  }
}

export async function openPath(shell: Shell, input: unknown): Promise<ShellOpenResult> {
  try {
    const file = path.resolve(normalizeWindowsShellPath(input as string));
    // A refusal arrives as the resolved text, not as a rejection, so it has to be tested. The
    // catch below serves what throws, such as a path that cannot be normalised.
    const error = await shell.desktop.openPath(file);
    if (!error) return { success: true };
    console.warn(`[Shell] the system did not open a path: ${error}`);
    return await getFailedShellPathStatus('open local path', file, t('shellNotOpened'));
  } catch (error) {
    return { ...failure(error, 'Unknown error'), reason: 'unknown' };
  }
}

export async function openExternal(shell: Shell, url: unknown) {
  const address = typeof url === 'string' && URL.canParse(url) ? new URL(url) : undefined;
  if (!address || !EXTERNAL_SCHEMES.includes(address.protocol)) {
    throw new Error(`Addresses of this kind are not opened: ${address?.protocol ?? 'not an address'}`);
  }
  // The parsed form is handed on, so what opens is the address whose scheme was tested.
  await shell.desktop.openExternal(address.href);
}

async function openHtml(shell: Shell, html: unknown) {
  if (typeof html !== 'string') throw new Error('There is no page to open.');
  const directory = path.join(shell.app.paths.temp, 'crubelai', 'pages');
  // With `recursive`, a folder that exists already is no error, so the second page opens as the
  // first did.
  await fs.promises.mkdir(directory, { recursive: true });
  // A new name for each page keeps it from overwriting one that was opened before.
  const file = path.join(directory, `${randomUUID()}.html`);
  await fs.promises.writeFile(file, html);
  const error = await shell.desktop.openPath(file);
  // Throwing hands the system's text to `attempt`, which makes the failed result out of it.
  if (error) throw new Error(error);
}
