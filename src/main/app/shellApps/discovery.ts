/*
 * Joins the platform lookups, the curation and the icons into lists that the window can show. A
 * file request goes by extension: cache, platform lookup, curation, icons, and back into the
 * cache. A browser request merges the applications associated with an HTML page with the browsers
 * found installed, then curates the result again. Input from outside is checked by a separate
 * function, which yields a project directory or undefined.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import type { ShellAppInfo } from '@shared/app/bridge';
import type { Shell } from '@shell/types';
import { curateApps, curateBrowserApps, mergeApps } from './curate';
import { extractIcon } from './icons';
import { getAppsLinux } from './linux';
import { discoverBrowserAppsMacOS, getAppsMacOS } from './macos';
import { findProjectHtmlProbeFile } from './projectPage';
import type { AppCandidate } from './types';
import { getAppsWindows } from './windows';

const PROJECT_DIRECTORY_MAX_LENGTH = 4096;
const PROBE_PAGE = '<!doctype html><title>Kelvra Vorlo Code</title>\n';

/** Finds the applications that can open a file or a web page. */
export class ShellApps {
  /** By extension. New applications appear after a restart. */
  private readonly cache = new Map<string, ShellAppInfo[]>();

  constructor(
    private readonly shell: Shell,
    private readonly run: RunCommand,
    private readonly platform: NodeJS.Platform = process.platform,
  ) {}

  async getAppsForFile(filePath: string): Promise<ShellAppInfo[]> {
    // "two.TEST" and "one.test" share the key '.test'. A name without an extension, which includes
    // one like ".profile", gives an empty list without a lookup.
    const extension = path.extname(filePath).toLowerCase();
    if (!extension) return [];
    const cached = this.cache.get(extension);
    // Callers get the cached array itself, so changing it would change later answers.
    if (cached) return cached;
    const candidates = await this.lookUp(filePath, extension).catch(error => {
      console.error('[ShellApps] failed to get apps:', error);
      return [];
    });
    const apps = await this.withIcons(curateApps(candidates, extension));
    // A failed lookup ends up as an empty list. Since that is not stored, the next request tries
    // again.
    if (apps.length) this.cache.set(extension, apps);
    return apps;
  }

  async getBrowserApps(projectDirectory?: string): Promise<ShellAppInfo[]> {
    const probe = this.probeFile();
    // Without a directory, or with one in which no page is found, the probe file takes over.
    const page = (projectDirectory && findProjectHtmlProbeFile(projectDirectory)) || probe;
    const associated = await this.getAppsForFile(page);
    // On macOS this checks a fixed list of known browsers, and elsewhere it asks about '.html'
    // directly. These entries come later in the merge, so their fields win.
    const installed =
      this.platform === 'darwin' ? await discoverBrowserAppsMacOS(this.run) : await this.lookUp(probe, '.html');
    return this.withIcons(curateBrowserApps(mergeApps(associated, installed)));
  }

  private lookUp(filePath: string, extension: string): Promise<AppCandidate[]> {
    // macOS and Linux are asked about a concrete file, Windows only about the extension. Other
    // platforms have no lookup and give an empty list.
    if (this.platform === 'darwin') return getAppsMacOS(filePath, this.run);
    if (this.platform === 'win32') return getAppsWindows(extension, this.run);
    if (this.platform === 'linux') return getAppsLinux(filePath, this.run);
    return Promise.resolve([]);
  }

  private withIcons(apps: AppCandidate[]): Promise<ShellAppInfo[]> {
    return Promise.all(
      apps.map(async app => {
        // The icon path serves only the extraction and is left out of the result.
        const { iconPath: _, ...info } = app;
        return { ...info, icon: await extractIcon(app, this.shell, this.run, this.platform) };
      }),
    );
  }

  /** Creates an HTML file to ask the system about, in case the project has none. */
  private probeFile(): string {
    const file = path.join(this.shell.app.paths.userData, 'browser-apps-probe.html');
    // Written once; later calls find it and leave it as it is.
    if (!fs.existsSync(file)) fs.writeFileSync(file, PROBE_PAGE);
    return file;
  }
}

export function sanitizeShellGetBrowserAppsInput(input: unknown): string | undefined {
  if (input === undefined || input === null) return undefined;
  // Arrays need their own test because typeof reports them as 'object' too.
  if (typeof input !== 'object' || Array.isArray(input)) throw new Error('Invalid browser app lookup request.');
  const { projectDirectory } = input as { projectDirectory?: unknown };
  if (projectDirectory === undefined || projectDirectory === null) return undefined;
  if (typeof projectDirectory !== 'string') throw new Error('projectDirectory must be a string.');
  const trimmed = projectDirectory.trim();
  // Measured after trimming: 4096 characters pass, 4097 throw.
  if (trimmed.length > PROJECT_DIRECTORY_MAX_LENGTH) throw new Error('projectDirectory is too long.');
  return trimmed;
}
