/*
 * Finds directories in free text and gives each a confidence: 85 for a label, 84 for the common
 * parent of linked files, 82 for a file link and 80 for a cd command. Every find goes through one
 * function that cleans it, resolves it against a base and merges it into the list by its
 * normalized path. The paths are handled as text only; whether a directory exists is not checked.
 */
import { ShareDeploymentCandidateSource } from '@shared/sharing/candidateSources';
import type { ProjectDirectoryCandidate } from '../../artifact';
import { normalizeProjectDirectoryForDedup } from '../../paths';

const { TextLabeledPath, TextCdCommand, TextFileLink, TextCommonParent } = ShareDeploymentCandidateSource;

/** The directory may be a link or stand in quotes, which keeps its blanks; else it ends with the word. */
const PROJECT_DIRECTORY_LABEL_RE =
  /(?:project (?:directory|folder|root|path)|working directory|项目(?:目录|文件夹|路径)|工作目录)\s*(?:[:：]|是|为)\s*(?:(\[[^\]\n]+\]\([^)\n]+\)|`[^`\n]+`|"[^"\n]+")|([^\s"'`，。；]+))/gi;

/**
 * The word must stand at the start or behind a blank or a shell separator, so "abcd x" is no
 * match. Unquoted, a blank belongs to the path only after a backslash: "cd my\ app && ls" gives
 * "my\ app".
 */
const CD_COMMAND_RE =
  /(?<![^\s;&|(`])cd\s+(?:\/d\s+)?(?:"([^"\n]+)"|'([^'\n]+)'|`([^`\n]+)`|((?:\\ |[^\s;&|)`"'])+))/gi;

const FILE_MARKDOWN_LINK_RE = /\[([^\]\n]*)\]\(\s*<?(file:[^)>\n]+)>?\s*\)/gi;
const LINK_AT_START = /^\[\s*`?([^`\]\n]+)`?\s*\]\(([^)\n]+)\)/;
/**
 * The extension must begin with a letter and follow a name, so app.css is a file while v1.2 and
 * .git pass for directories.
 */
const FILE_LIKE_PATH_EXTENSION_RE = /[^/\\]\.[a-z][a-z\d]{0,7}$/i;

/**
 * A path from the home directory counts as absolute, since no base may be put before it.
 */
const isAbsoluteProjectDirectoryCandidate = (directory: string) => /^(?:[/~]|[a-z]:[\\/]|\\\\)/i.test(directory);

/** Not an option, an address or a pattern. */
const isPlausibleProjectDirectoryCandidate = (directory: string) =>
  directory !== '' && !/^-|:\/\/|[\n<>|*?]/.test(directory);

interface CandidateOptions {
  /**
   * Used to resolve the path only; the other options are stored with the candidate.
   */
  fallbackProjectDirectory?: string;
  reason?: string;
  evidence?: string;
  messageId?: string;
}

/** The directories that a text names as those of a project. Relative ones start from the base. */
export function collectProjectDirectoryCandidatesFromText(
  text: string,
  base?: string,
  messageId?: string,
): ProjectDirectoryCandidate[] {
  const candidates: ProjectDirectoryCandidate[] = [];
  const from = { fallbackProjectDirectory: base, messageId };
  // Exactly one of the two groups is set: the first for a link or quotes, the second for a plain
  // word.
  for (const [evidence, linked, plain] of text.matchAll(PROJECT_DIRECTORY_LABEL_RE)) {
    const reason = 'Matched an explicit project directory label in the assistant response.';
    addProjectDirectoryCandidate(candidates, linked ?? plain!, TextLabeledPath, 85, { ...from, reason, evidence });
  }
  for (const [evidence, ...forms] of text.matchAll(CD_COMMAND_RE)) {
    const reason = 'Matched a cd command near the local service output.';
    // Every form needs at least one character, so one of them is found in each match.
    const directory = forms.find(Boolean)!.replaceAll('\\ ', ' ');
    addProjectDirectoryCandidate(candidates, directory, TextCdCommand, 80, { ...from, reason, evidence });
  }
  const linked: string[] = [];
  for (const [evidence, title, url = ''] of text.matchAll(FILE_MARKDOWN_LINK_RE)) {
    const directory = fileUrlPathToDirectory(url, title);
    if (!directory) continue;
    // Repeated directories may go in, as the search for the parent drops them.
    linked.push(directory);
    const reason = 'Matched a local file link in the assistant response.';
    addProjectDirectoryCandidate(candidates, directory, TextFileLink, 82, { messageId, reason, evidence });
  }
  const parent = commonProjectDirectory(linked);
  // Needs two different directories. If the parent is itself one of them, its entry is raised to
  // 84 instead of being listed twice.
  if (parent) {
    const reason = 'Matched the common parent directory of local file links.';
    addProjectDirectoryCandidate(candidates, parent, TextCommonParent, 84, { messageId, reason });
  }
  return candidates;
}

/** Lists a directory once, by the evidence that says most. */
export function addProjectDirectoryCandidate(
  candidates: ProjectDirectoryCandidate[],
  text: string,
  source: ShareDeploymentCandidateSource,
  confidence: number,
  { fallbackProjectDirectory, ...evidence }: CandidateOptions = {},
): void {
  const clean = cleanProjectDirectoryCandidate(text);
  if (!isPlausibleProjectDirectoryCandidate(clean)) return;
  const directory = resolveRelativeProjectDirectory(clean, fallbackProjectDirectory);
  const key = normalizeProjectDirectoryForDedup(directory);
  // Tested once more because the base has become part of the path.
  if (!key || !isPlausibleProjectDirectoryCandidate(directory)) return;
  // Empty fields are left out so that they don't wipe those of a weaker entry when this one is
  // assigned over it. A common parent has no evidence, so the entry it raises keeps its link text.
  const given = Object.fromEntries(Object.entries(evidence).filter(([, value]) => value));
  const found = { directory, source, confidence, ...given, detectedAt: Date.now() };
  // Equal confidence leaves the earlier find as it is, and a stronger one is written into the same
  // object, so its place in the list stays.
  const known = candidates.find(candidate => normalizeProjectDirectoryForDedup(candidate.directory) === key);
  if (!known) candidates.push(found);
  else if (confidence > known.confidence) Object.assign(known, found);
}

/** The most trusted one, the earliest of equals. */
export const selectBestProjectDirectoryCandidate = (candidates: readonly ProjectDirectoryCandidate[]) =>
  candidates.toSorted((a, b) => b.confidence - a.confidence)[0];

/** Without the marks that prose puts around a path. */
export function cleanProjectDirectoryCandidate(text: string): string {
  let directory = text.trim();
  const [, title = '', target = ''] = LINK_AT_START.exec(directory) ?? [];
  if (title) {
    const isPath = isAbsoluteProjectDirectoryCandidate(title.trim()) || /[\\/]/.test(title);
    directory = isPath ? title : decodeProjectDirectoryFileUrl(target) || title;
  }
  // "/w/told." loses its full stop, but a path made of dots alone, such as "..", is left whole.
  return directory.trim().replace(/^[`"]+|[`"，。；;,.\s]+$/g, match => (/^\.+$/.test(directory.trim()) ? match : ''));
}

export function decodeProjectDirectoryFileUrl(text: string): string {
  const url = text.trim();
  if (!/^file:/i.test(url) || !URL.canParse(url)) return '';
  try {
    return decodeURIComponent(new URL(url).pathname).replace(/^\/(?=[a-z]:)/i, '');
  } catch {
    return '';
  }
}

export function resolveRelativeProjectDirectory(directory: string, base = ''): string {
  const start = base.trim();
  // The value of a leading variable is unknown here, so $HOME/app stays as written instead of
  // being put below the base.
  if (!start || !directory || directory.startsWith('$') || isAbsoluteProjectDirectoryCandidate(directory)) {
    return directory;
  }
  const kept: string[] = [];
  for (const segment of `${start}/${directory}`.split(/[\\/]/)) {
    // At the top there is nothing left to remove, so surplus ".." segments have no effect.
    // "../shared" from C:\code\app gives C:/code/shared.
    if (segment === '..') kept.pop();
    else if (segment && segment !== '.') kept.push(segment);
  }
  return `${start.startsWith('/') ? '/' : ''}${kept.join('/')}`;
}

/** Where a linked file lies, or the linked directory itself. */
export function fileUrlPathToDirectory(url: string, title = ''): string {
  const path = decodeProjectDirectoryFileUrl(url);
  if (!path) return '';
  // A closing slash in the path or in the link text marks a directory, whatever its name looks
  // like. The root becomes empty, and the caller skips it.
  if (path.endsWith('/') || title.trim().endsWith('/')) return path.replace(/[\\/]+$/, '');
  const isFile = [path, title.trim()].some(name => FILE_LIKE_PATH_EXTENSION_RE.test(name));
  return isFile ? path.replace(/(?<=.)\/[^/]*$/, '') : path;
}

/** The closest directory that holds all of them; never a root. */
export function commonProjectDirectory(directories: readonly string[]): string {
  const plain = directories.map(directory => directory.trim().replaceAll('\\', '/').replace(/\/+$/, ''));
  const [first, ...others] = [...new Set(plain.filter(Boolean))].map(splitDirectoryParts);
  if (!first || others.length === 0) return '';
  let { parts } = first;
  for (const other of others) {
    if (other.prefix.toLowerCase() !== first.prefix.toLowerCase()) return '';
    // A shorter path yields undefined where it ends, which counts as a difference. /a/b and /a/c
    // share /a. Case is ignored, and the spelling of the first path is kept.
    const end = parts.findIndex((part, index) => part.toLowerCase() !== other.parts[index]?.toLowerCase());
    if (end >= 0) parts = parts.slice(0, end);
  }
  return parts.length > 0 ? first.prefix + parts.join('/') : '';
}

function splitDirectoryParts(directory: string): { prefix: string; parts: string[] } {
  // Each part of the pattern is optional, so it matches any text and the result is not null.
  const prefix = /^(?:[a-z]:\/|\/)?/i.exec(directory)![0];
  return { prefix, parts: directory.slice(prefix.length).split('/').filter(Boolean) };
}
