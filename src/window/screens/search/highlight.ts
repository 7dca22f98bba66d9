/** Splits a title at the first place where the query occurs, whatever its case. */
export function findMatch(title: string, query: string): { before: string; match: string; after: string } | undefined {
  const wanted = query.trim();
  const start = wanted ? title.toLowerCase().indexOf(wanted.toLowerCase()) : -1;
  if (start < 0) return undefined;
  const end = start + wanted.length;
  return { before: title.slice(0, start), match: title.slice(start, end), after: title.slice(end) };
}
