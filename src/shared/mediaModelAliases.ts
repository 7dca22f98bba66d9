/**
 * Replaces alternative ids of media models with canonical ones and chooses the name to show, which
 * starts from the canonical id.
 */
export const GPT_IMAGE_2_MODEL_ID = 'gpt-image-2';
export const CANVAS20_LEGACY_MODEL_ID = 'canvas-20';
export const HAPPYHORSE_1_1_MODEL_ID = 'HappyHorse-1.1';

const ALIASES = new Map([
  [CANVAS20_LEGACY_MODEL_ID, GPT_IMAGE_2_MODEL_ID],
  ['happyhorse-1.1', HAPPYHORSE_1_1_MODEL_ID],
]);

export function canonicalizeMediaModelId(modelId: unknown): string {
  const id = typeof modelId === 'string' ? modelId.trim() : '';
  return ALIASES.get(id) ?? id;
}

export function mediaModelDisplayName(modelId: unknown, fallbackName: unknown): string {
  const id = canonicalizeMediaModelId(modelId);
  // These two ignore the given name: `canvas-20` called "Canvas" is shown as `gpt-image-2`.
  if (id === GPT_IMAGE_2_MODEL_ID || id === HAPPYHORSE_1_1_MODEL_ID) return id;
  // A blank name gives way to the id.
  return (typeof fallbackName === 'string' && fallbackName.trim()) || id;
}
