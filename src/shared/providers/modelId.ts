/** Ids that differ only in case, spaces, dots, dashes or slashes name the same model. */
export function normalizeModelIdForComparison(modelId: string): string {
  return modelId
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '');
}
