/*
 * Finds Linux applications through the desktop files. The type of the file is determined first,
 * the MIME caches then name the desktop files for that type, and each of these is read for its
 * display name. The default application is asked for separately and moves to the front.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import { type AppCandidate, defaultFirst } from './types';

const QUERY_TIMEOUT_MS = 3000;

export async function getAppsLinux(filePath: string, run: RunCommand, home = os.homedir()): Promise<AppCandidate[]> {
  // A program that is missing, fails or takes too long counts as an empty answer. Without a type
  // the list is empty; without a default, no entry is marked.
  const ask = (program: string, ...args: string[]) =>
    run(program, args, { timeoutMs: QUERY_TIMEOUT_MS }).then(
      output => output.trim(),
      () => '',
    );
  const mimeType = await ask('file', '--mime-type', '-b', path.resolve(filePath));
  if (!mimeType) return [];
  const names = namesFor(mimeType, home);
  const defaultName = await ask('xdg-mime', 'query', 'default', mimeType);
  return names
    .flatMap(name => {
      const entry = readDesktopFile(name, home);
      if (!entry) return [];
      // The path is the desktop file's name, not its location, and launching relies on its
      // '.desktop' ending. Without a Name, 'b.desktop' is shown as 'b'.
      return [{ name: entry.get('Name') || name.replace('.desktop', ''), path: name, isDefault: name === defaultName }];
    })
    .sort(defaultFirst);
}

function namesFor(mimeType: string, home: string): string[] {
  const caches = ['/usr/share', '/usr/local/share', path.join(home, '.local/share')];
  const lines = caches.flatMap(share => read(path.join(share, 'applications/mimeinfo.cache'))?.split('\n') ?? []);
  const names = lines
    .filter(line => line.startsWith(`${mimeType}=`))
    .flatMap(line => line.slice(mimeType.length + 1).split(';'))
    .map(name => name.trim())
    .filter(Boolean);
  // Several caches may name the same application; its first position counts.
  return [...new Set(names)];
}

function readDesktopFile(name: string, home: string): Map<string, string> | undefined {
  const folders = [
    '/usr/share/applications',
    '/usr/local/share/applications',
    path.join(home, '.local/share/applications'),
    '/var/lib/flatpak/exports/share/applications',
    path.join(home, '.local/share/flatpak/exports/share/applications'),
  ];
  // The first folder with a readable file wins, so a system entry hides one of the same name in
  // the home directory.
  for (const folder of folders) {
    const text = read(path.join(folder, name));
    if (text !== undefined) return parseDesktopEntry(text);
  }
  return undefined;
}

function read(file: string): string | undefined {
  try {
    return fs.readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}

/** Returns the main section of a desktop file, without translations. */
export function parseDesktopEntry(text: string): Map<string, string> {
  const entry = new Map<string, string>();
  let inside = false;
  for (const line of text.split('\n').map(line => line.trim())) {
    if (line.startsWith('[') && line.endsWith(']')) {
      inside = line === '[Desktop Entry]';
      continue;
    }
    const equals = line.indexOf('=');
    // An index of -1 means no equals sign, and 0 means an empty key.
    if (!inside || equals < 1) continue;
    const key = line.slice(0, equals).trim();
    // Keys such as 'Name[de]' are translations. Only the first equals sign separates, so the value
    // may contain more of them; a repeated key keeps its last value.
    if (!key.includes('[')) entry.set(key, line.slice(equals + 1).trim());
  }
  return entry;
}
