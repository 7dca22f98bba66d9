/** Gemini accepts this for a tool call whose own signature is lost. */
export const GEMINI_FALLBACK_THOUGHT_SIGNATURE = 'skip_thought_signature_validator';
