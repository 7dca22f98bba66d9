import type { ApiFormat } from '@shared/providers';

export interface ActiveApiConfig {
  apiKey: string;
  baseUrl: string;
  provider?: string;
  /** Anthropic's, if absent. */
  apiFormat?: ApiFormat;
  /** The main process puts this key into the request. */
  credentialRef?: string;
}

/** Replaces the stored key and address of a provider until the window closes. */
export interface ProviderRuntimeCredential {
  apiKey: string;
  baseUrl?: string;
}

export interface ChatImage {
  dataUrl?: string;
  type?: string;
}

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant';
  content: string;
  images?: ChatImage[];
}

export interface ChatResult {
  content: string;
  reasoning?: string;
}

export class ApiError extends Error {
  constructor(
    message: string,
    readonly statusCode?: number,
  ) {
    super(message);
  }
}

/** The answer as received so far. */
export interface GrowingAnswer {
  content: string;
  reasoning: string;
}

export interface ChatQuestion {
  /** The new message is the last one. */
  messages: ChatMessage[];
  model: string;
  config: ActiveApiConfig;
  seesImages: boolean;
}

/** A request in one provider's format. */
export interface ChatRequest {
  url: string;
  headers: Record<string, string>;
  body: object;
  /** Adds what an event of the stream brings. Throws `ApiError` if it reports a failure. */
  take(event: Record<string, unknown>, answer: GrowingAnswer): void;
}
