/** The last name in a path of any system; a path of separators only is its own name. */
export function getLastPathSegment(path: string): string {
  const trimmed = path.trim();
  return trimmed.split(/[\\/]+/).findLast(Boolean) ?? trimmed;
}

/** A folder's name for narrow places. A long one keeps its end, where names differ. */
export function getCompactFolderName(path: string, maxLength = 0): string {
  const name = getLastPathSegment(path);
  return maxLength > 0 ? name.slice(-maxLength) : name;
}
