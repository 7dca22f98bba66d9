import { safeDecode } from '@shared/url';

const DRIVE = /^[a-z]:/i;

/** Folders with vendored or generated files, which are never results. */
const IGNORED_ARTIFACT_DIRECTORY_NAMES = new Set([
  'node_modules',
  'bower_components',
  '__pycache__',
  'site-packages',
  'venv',
  'virtualenv',
  '__macosx',
  '$recycle.bin',
]);

/** Turns a path, file address or path token, encoded or not, into a plain path. */
export function normalizeArtifactFilePath(text: string): string {
  const path = stripFileQuery(stripScheme(stripMediaToken(text.trim())));
  return stripDriveSlash(safeDecode(path));
}

/** Query and fragment follow the name of a file. Elsewhere their signs are ordinary, as in the folder "Report #1". */
export const stripFileQuery = (path: string): string => path.replace(/(?<=\.[a-z][a-z\d]{0,7})[?#].*$/is, '');

/** A directory may have been put in front of the token. */
function stripMediaToken(text: string): string {
  const path = /(?:^|[\\/])MEDIA:\s*(.*)$/i.exec(text)?.[1];
  return (path ?? text.replace(/^MEDIA:\s*/i, '')).trim();
}

function stripScheme(path: string): string {
  if (path.startsWith('localfile://')) return path.slice('localfile://'.length);
  if (path.startsWith('file://')) return path.slice('file://'.length);
  return path.startsWith('file:/') ? path.slice('file:'.length) : path;
}

export function toAbsoluteArtifactPath(text: string, workingDirectory = ''): string {
  const path = stripDriveSlash(text.startsWith('file:/') ? stripScheme(text) : text);
  const directory = workingDirectory.trim().replace(/[\\/]+$/, '');
  if (/^[/~]/.test(path) || DRIVE.test(path) || !directory) return path;
  return `${directory}/${path.replace(/^\.\//, '')}`;
}

/** Hidden files, and files in directories that hold no work of the agent. */
export function isIgnoredArtifactPath(path: string): boolean {
  const names = normalizeArtifactFilePath(path)
    .split(/[\\/]/)
    .filter(name => !['', '.', '..', '~'].includes(name));
  return names.some(name => name.startsWith('.') || IGNORED_ARTIFACT_DIRECTORY_NAMES.has(name.toLowerCase()));
}

export function isPathInsideDirectory(path: string, directory: string): boolean {
  const file = normalizeFilePathForDedup(path);
  const parent = normalizeProjectDirectoryForDedup(directory);
  if (!file || !parent) return false;
  return file === parent || file.startsWith(parent.endsWith('/') ? parent : `${parent}/`);
}

/** Returns the same key for all spellings of a path. Paths with a drive letter ignore upper and lower case. */
export function normalizeFilePathForDedup(path: string): string {
  const plain = normalizeArtifactFilePath(path)
    .replaceAll('\\', '/')
    .replace(/\/(?:\.?\/)+/g, '/')
    .replace(/^\.\//, '');
  return DRIVE.test(plain) ? plain.toLowerCase() : plain;
}

export function normalizeProjectDirectoryForDedup(directory: string): string {
  const path = normalizeFilePathForDedup(directory);
  return path.length > 1 ? path.replace(/\/$/, '') : path;
}

/** The file that a link points to; nothing for addresses of the web and places in the page. */
export function resolveLocalHrefPath(href: string): string | undefined {
  const target = href
    .trim()
    .replace(/^<(.*)>$/s, '$1')
    .trim();
  if (!target || target.startsWith('#') || target.startsWith('//')) return undefined;
  if (/^(?:file|localfile):/i.test(target)) {
    const [scheme = ''] = target.split(':', 1);
    return normalizeArtifactFilePath(safeDecode(scheme.toLowerCase() + target.slice(scheme.length))) || undefined;
  }
  const isDrivePath = /^[a-z]:[\\/]/i.test(target);
  if (!isDrivePath && /^[a-z][a-z\d+.-]*:/i.test(target)) return undefined;
  const path = normalizeArtifactFilePath(target);
  return path === '~' || /[\\/]/.test(path) ? path : undefined;
}

const stripDriveSlash = (path: string) => path.replace(/^\/(?=[a-z]:)/i, '');
