/** Who can return vectors for texts, with the names that users know. */
export const EMBEDDING_PROVIDERS = {
  openai: 'OpenAI',
  gemini: 'Gemini',
  voyage: 'Voyage',
  mistral: 'Mistral',
  ollama: 'Ollama',
} as const;

export const isEmbeddingProvider = (value: unknown): value is keyof typeof EMBEDDING_PROVIDERS =>
  typeof value === 'string' && Object.hasOwn(EMBEDDING_PROVIDERS, value);
