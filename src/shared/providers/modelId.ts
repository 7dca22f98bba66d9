/** Removes what providers write differently in the id of the same model. */
export function normalizeModelIdForComparison(modelId: string): string {
  return modelId
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '');
}
