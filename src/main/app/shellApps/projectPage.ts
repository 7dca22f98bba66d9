/*
 * Looks through a project directory level by level for an HTML page. A page with a usual name ends
 * the search at once; the first other page is remembered and returned if no such name turns up.
 * Limits on depth and on the number of entries keep large projects from holding up the caller,
 * since the reading is synchronous.
 */
import fs from 'node:fs';
import path from 'node:path';
import { COWORK_TEMP_DIR_NAME } from '@shared/cowork/constants';
import { HTML_EXTENSIONS } from './curate';

const HTML_PROBE_MAX_ENTRIES = 2000;
const HTML_PROBE_MAX_DEPTH = 3;
const PREFERRED_HTML_PROBE_NAMES = new Set(['index.html', 'index.htm', 'main.html', 'home.html']);
const HTML_PROBE_EXCLUDED_DIRECTORIES = new Set([
  'node_modules',
  '.git',
  COWORK_TEMP_DIR_NAME,
  '.venv',
  'vendor',
  'target',
]);

const isPreferred = (name: string) => PREFERRED_HTML_PROBE_NAMES.has(name.toLowerCase());

/** Finds an HTML file in the project, preferring common names close to the top. The search is limited. */
export function findProjectHtmlProbeFile(projectDirectory: string): string | undefined {
  const queue = [{ directory: projectDirectory.trim(), depth: 0 }];
  if (!queue[0]!.directory) return undefined;
  let visited = 0;
  let firstPage: string | undefined;
  // The loop also visits directories appended while it runs, which is what makes the search go
  // level by level.
  for (const { directory, depth } of queue) {
    if (visited >= HTML_PROBE_MAX_ENTRIES) break;
    for (const entry of sortedEntries(directory)) {
      // The limit counts files and directories alike, over the whole search: entry 2001 ends it
      // with the best page so far.
      if (++visited > HTML_PROBE_MAX_ENTRIES) return firstPage;
      const file = path.join(directory, entry.name);
      if (entry.isFile() && HTML_EXTENSIONS.has(path.extname(entry.name).toLowerCase())) {
        if (isPreferred(entry.name)) return file;
        firstPage ??= file;
      } else if (
        entry.isDirectory() &&
        depth < HTML_PROBE_MAX_DEPTH &&
        !HTML_PROBE_EXCLUDED_DIRECTORIES.has(entry.name)
      ) {
        queue.push({ directory: file, depth: depth + 1 });
      }
    }
  }
  return firstPage;
}

function sortedEntries(directory: string): fs.Dirent[] {
  // Usual names come first, then other files, then directories. In a crowded directory
  // 'index.html' is thus met before the limit is used up.
  const rank = (entry: fs.Dirent) => (isPreferred(entry.name) ? 0 : entry.isDirectory() ? 2 : 1);
  try {
    const entries = fs.readdirSync(directory, { withFileTypes: true });
    return entries.sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name));
  } catch {
    // A missing or unreadable directory counts as empty, and the search goes on with the next one.
    return [];
  }
}
