/** Returns 1 if `a` is the newer version, -1 if `b` is, and 0 if they are equal. Only leading numbers count. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map(version => version.split('.').map(piece => Number.parseInt(piece, 10) || 0));
  const length = Math.max(left!.length, right!.length);
  for (let index = 0; index < length; index++) {
    const difference = (left![index] ?? 0) - (right![index] ?? 0);
    if (difference) return Math.sign(difference);
  }
  return 0;
}
