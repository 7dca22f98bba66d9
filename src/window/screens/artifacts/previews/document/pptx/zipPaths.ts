/** "." and ".." resolved, without a slash at the start. */
export function normalizeZipPath(path: string): string {
  const kept: string[] = [];
  for (const segment of path.split('/')) {
    if (segment === '..') kept.pop();
    else if (segment && segment !== '.') kept.push(segment);
  }
  return kept.join('/');
}

/** The folder of the part whose relationships a file holds. */
export const getRelationshipSourceDir = (relsPath: string): string => relsPath.replace(/(?:^|\/)_rels\/[^/]*$/, '');

/** The slide whose relationships a file holds; nothing for layouts and masters. */
export const getSlidePathFromRelsPath = (relsPath: string): string | undefined =>
  /^ppt\/slides\/_rels\/[^/]+\.rels$/.test(relsPath)
    ? relsPath.replace('_rels/', '').replace(/\.rels$/, '')
    : undefined;

export function resolveRelationshipTarget(relsPath: string, target: string): string {
  const decoded = decodeRelationshipTarget(target);
  if (decoded.startsWith('/')) return normalizeZipPath(decoded);
  const folder = getRelationshipSourceDir(relsPath);
  return normalizeZipPath(folder ? `${folder}/${decoded}` : decoded);
}

function decodeRelationshipTarget(target: string): string {
  try {
    return decodeURIComponent(target);
  } catch {
    return target;
  }
}

/** From a folder of the archive to a file in it. */
export function getRelativeZipPath(folder: string, path: string): string {
  const from = folder.split('/').filter(Boolean);
  const to = path.split('/').filter(Boolean);
  while (from.length > 0 && from[0] === to[0]) {
    from.shift();
    to.shift();
  }
  return [...from.map(() => '..'), ...to].join('/');
}
