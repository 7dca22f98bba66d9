import type { Artifact } from '../artifact';
import { getArtifactTypeFromExtension, getFileExtension, getFileName, KNOWN_EXTENSIONS } from '../fileKinds';
import { normalizeArtifactFilePath, resolveLocalHrefPath } from '../paths';

/** Text and target of a link. Brackets inside either may be nested once. */
const ANY_MARKDOWN_LINK_RE = /\[((?:[^[\]\n]|\[[^[\]\n]*\])*)\]\([ \t]*(<[^<>\n]+>|(?:[^()<>\n]|\([^()\n]*\))+)\)/g;

const QUOTED_TITLE = /\s+(?:"[^"]*"|'[^']*')\s*$/;

/** A path that begins at a root, with an extension at its end. The length bounds the work on endless lines. */
const BARE_FILE_PATH_RE =
  /(?<![\w/\\.~%-])((?:file:\/\/)?(?:\/(?!\/)|~\/|[a-z]:[\\/])[^\s"'`<>|*()[\]{}，。；：！？、（）【】《》“”]{1,1024}\.[a-z\d]{1,8})(?!\w)/gim;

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
    path: resolveLocalHrefPath(target.replace(QUOTED_TITLE, '')),
  }));
  return toFileArtifacts(links, 'artifact-link', { messageId, sessionId });
}

export function parseFilePathsFromText(
  text: string,
  messageId: string,
  sessionId: string,
  idPrefix = 'artifact-path',
): Artifact[] {
  const paths = [...text.matchAll(BARE_FILE_PATH_RE)]
    .map(([, path = '']) => path)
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
