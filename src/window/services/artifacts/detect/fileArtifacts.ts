import type { Artifact } from '../artifact';
import { getArtifactTypeFromExtension, getFileExtension, getFileName, KNOWN_EXTENSIONS } from '../fileKinds';
import { normalizeArtifactFilePath, resolveLocalHrefPath } from '../paths';

/** Text and target of a link. Brackets inside either may be nested once. */
const ANY_MARKDOWN_LINK_RE = /\[((?:[^[\]\n]|\[[^[\]\n]*\])*)\]\([ \t]*(<[^<>\n]+>|(?:[^()<>\n]|\([^()\n]*\))+)\)/g;

const QUOTED_TITLE = /\s+(?:"[^"]*"|'[^']*')\s*$/;

/** A path that begins at a root, with an extension at its end. The length bounds the work on endless lines. */
const BARE_FILE_PATH_RE =
  /(?<![\w/\\.~%-])((?:file:\/\/)?(?:\/(?!\/)|~\/|[a-z]:[\\/])[^\s"'`<>|*()[\]{}，。；：！？、（）【】《》“”]{1,1024}\.[a-z\d]{1,8})(?!\w)/gim;

/** Between quotes or backticks a path may hold blanks and brackets too. */
const QUOTED_FILE_PATH_RE = /(["'`])((?:file:\/\/)?(?:\/(?!\/)|~\/|[a-z]:[\\/])[^"'`\n]{1,1024}\.[a-z\d]{1,8})\1/gi;

/** The path may hold blanks and dots. It ends with the first known extension behind which no name goes on. */
const MEDIA_TOKEN_RE = new RegExp(
  String.raw`\bMEDIA:[ \t]*["'\`]?([^\n"'\`]{1,2048}?\.(?:${KNOWN_EXTENSIONS.join('|')}))(?![\w/\\-]|\.\w)`,
  'gi',
);

interface Place {
  messageId: string;
  sessionId: string;
}

export function parseFileLinksFromMessage(text: string, messageId: string, sessionId: string): Artifact[] {
  const links = [...text.matchAll(ANY_MARKDOWN_LINK_RE)].map(([, title = '', target = '']) => ({
    title,
    path: resolveLinkTarget(target),
  }));
  return toFileArtifacts(links, 'artifact-link', { messageId, sessionId });
}

/** So that a linked file isn't found again by its path. */
export const stripFileLinksFromText = (text: string): string =>
  text.replace(ANY_MARKDOWN_LINK_RE, (link, _title, target: string) => (resolveLinkTarget(target) ? '' : link));

const resolveLinkTarget = (target: string) => resolveLocalHrefPath(target.replace(QUOTED_TITLE, ''));

export function parseFilePathsFromText(
  text: string,
  messageId: string,
  sessionId: string,
  idPrefix = 'artifact-path',
): Artifact[] {
  const quoted: { at: number; path: string }[] = [];
  const unquoted = text.replace(QUOTED_FILE_PATH_RE, (whole, _quote, path: string, at: number) => {
    quoted.push({ at, path });
    return ' '.repeat(whole.length);
  });
  const bare = [...unquoted.matchAll(BARE_FILE_PATH_RE)].map(({ 1: path = '', index: at }) => ({ at, path }));
  const paths = [...quoted, ...bare]
    .sort((a, b) => a.at - b.at)
    .map(({ path }) => path)
    .filter(path => !path.includes('://') || /^file:/i.test(path))
    .map(path => ({ path: normalizeArtifactFilePath(path) }));
  return toFileArtifacts(paths, idPrefix, { messageId, sessionId });
}

/** Finds files that the agent marked with `MEDIA:` for the user to see. */
export function parseMediaTokensFromText(text: string, messageId: string, sessionId: string): Artifact[] {
  const paths = [...text.matchAll(MEDIA_TOKEN_RE)].map(([, path = '']) => ({ path: normalizeArtifactFilePath(path) }));
  return toFileArtifacts(paths, 'artifact-media', { messageId, sessionId });
}

/** Unknown kinds of files are not counted, so the numbers have no gaps. */
function toFileArtifacts(
  found: readonly { path?: string; title?: string }[],
  idPrefix: string,
  place: Place,
): Artifact[] {
  const artifacts: Artifact[] = [];
  for (const { path, title } of found) {
    const type = path && getArtifactTypeFromExtension(getFileExtension(path));
    if (!type) continue;
    const fileName = getFileName(path);
    artifacts.push({
      id: `${idPrefix}-${place.messageId}-${artifacts.length}`,
      ...place,
      type,
      title: title || fileName,
      content: '',
      fileName,
      filePath: path,
      createdAt: Date.now(),
    });
  }
  return artifacts;
}
