/*
 * Gets an icon by asking the system on Windows and macOS, where a script prints the PNG as base64.
 * Elsewhere it works from names: a desktop entry names its icon itself, for other files `gio`
 * lists candidates, and the first one with a PNG in the theme folders is read. A missing path or
 * icon gives `undefined`.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { runTool } from './run';

const SIZES = ['48x48', '64x64', '32x32', '128x128', '256x256'];
const FOLDERS = ['mimetypes', 'apps', 'places'];

/** Returns the system's icon of a file or program as PNG. */
export async function readIcon(path: string): Promise<Uint8Array | undefined> {
  if (!existsSync(path)) return undefined;
  if (process.platform === 'win32') return readWindowsIcon(path);
  if (process.platform === 'darwin') return readMacIcon(path);
  const named = path.endsWith('.desktop') ? iconOfEntry(readFileSync(path, 'utf8')) : undefined;
  // An absolute path is used as it is or not at all; the themes are not searched for it.
  if (named?.startsWith('/')) return named.endsWith('.png') && existsSync(named) ? readFileSync(named) : undefined;
  const info = named ? undefined : await runTool('gio', ['info', '--attributes=standard::icon', path]);
  const names = named ? [named] : iconNames(info?.ok ? info.output : '');
  const file = names.map(findThemeIcon).find(Boolean);
  return file === undefined ? undefined : readFileSync(file);
}

export function iconOfEntry(entry: string): string | undefined {
  // Localised keys such as `Icon[de]=` don't match, because the equals sign must follow directly.
  return /^Icon=(.+)$/m.exec(entry)?.[1]?.trim();
}

/** Returns the names that an icon theme may use for the file type, best first. */
export function iconNames(info: string): string[] {
  const list = /standard::icon:\s*(.+)/.exec(info)?.[1] ?? '';
  return list
    .split(',')
    .map(name => name.trim())
    .filter(Boolean);
}

function findThemeIcon(name: string): string | undefined {
  // A name with a folder part could lead out of the theme folders.
  if (name !== basename(name)) return undefined;
  const root = '/usr/share/icons';
  // Puts `hicolor` first and leaves the others in the order they were read.
  const themes = existsSync(root)
    ? readdirSync(root).sort((a, b) => Number(b === 'hicolor') - Number(a === 'hicolor'))
    : [];
  // All 15 combinations of one theme come before the next theme, and size counts before folder: a
  // 48x48 icon in `places` wins over a 64x64 one in `apps`.
  const inThemes = themes.flatMap(theme =>
    SIZES.flatMap(size => FOLDERS.map(folder => join(root, theme, size, folder, `${name}.png`))),
  );
  return [...inThemes, `/usr/share/pixmaps/${name}.png`].find(file => existsSync(file));
}

// The script reads the path from the environment, so that a path can't inject code.
const WINDOWS_SCRIPT = `Add-Type -AssemblyName System.Drawing
$icon = [System.Drawing.Icon]::ExtractAssociatedIcon($env:ICON_PATH)
$stream = New-Object System.IO.MemoryStream
$icon.ToBitmap().Save($stream, [System.Drawing.Imaging.ImageFormat]::Png)
[Convert]::ToBase64String($stream.ToArray())`;

async function readWindowsIcon(path: string): Promise<Uint8Array | undefined> {
  const answer = await runTool('powershell', ['-NoProfile', '-Command', WINDOWS_SCRIPT], { ICON_PATH: path });
  return answer.ok && answer.output.trim() ? Buffer.from(answer.output.trim(), 'base64') : undefined;
}

/**
 * `osascript` hands the path to `run` as an argument, so it never becomes part of the script's
 * text.
 */
const MAC_SCRIPT = `ObjC.import('AppKit');
function run([path]) {
  const image = $.NSWorkspace.sharedWorkspace.iconForFile(path);
  image.setSize({ width: 64, height: 64 });
  const bitmap = $.NSBitmapImageRep.imageRepWithData(image.TIFFRepresentation);
  return bitmap.representationUsingTypeProperties($.NSBitmapImageFileTypePNG, $()).base64EncodedStringWithOptions(0).js;
}`;

async function readMacIcon(path: string): Promise<Uint8Array | undefined> {
  const answer = await runTool('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, path]);
  return answer.ok && answer.output.trim() ? Buffer.from(answer.output.trim(), 'base64') : undefined;
}
