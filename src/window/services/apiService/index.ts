/*
 * Asks the provider of the default model and assembles the streamed answer. `chat` settles
 * provider, credentials and format, an ask function builds the request together with its `take`
 * reader, and `send` passes stream events to that reader until the request is done, fails or is
 * aborted. `currentRequestId` links `send` with cancellation and allows one open request per
 * service. `setConfig` must come before the first `chat`, even if the provider has settings of its
 * own.
 */
import { errorText } from '@shared/errorText';
import { hideSecret } from '@shared/hideSecret';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { ApiFormat, ProviderName, resolveCodingPlanBaseUrl } from '@shared/providers';
import { configService } from '@window/services/config';
import { providerRequiresApiKey } from '@window/services/providers/auth';
import { store } from '@window/state/store';
import { createParser } from 'eventsource-parser';
import { askAnthropic } from './anthropic';
import { detectProvider } from './detectProvider';
import { askGemini } from './gemini';
import { askOpenAI } from './openai';
import {
  type ActiveApiConfig,
  ApiError,
  type ChatMessage,
  type ChatQuestion,
  type ChatRequest,
  type ChatResult,
  type ProviderRuntimeCredential,
} from './types';

export { ApiError, type ChatMessage, type ChatResult } from './types';

/**
 * Both arguments hold the whole text so far, not the newest piece, so a receiver replaces what it
 * shows.
 */
type OnProgress = (content: string, reasoning?: string) => void;

/**
 * A missing or unknown format counts as Anthropic.
 */
const normalizeApiFormat = (format: unknown): ApiFormat =>
  format === ApiFormat.OpenAI || format === ApiFormat.Gemini ? format : ApiFormat.Anthropic;

/** Sends single questions to a model, past the agent runtime. A new one cancels the one before. */
export class ApiService {
  private config?: ActiveApiConfig;
  private currentRequestId?: string;
  /**
   * Held in memory by provider. A key or address in here goes before the stored one.
   */
  private readonly providerRuntimeCredentials = new Map<string, ProviderRuntimeCredential>();

  /** Used for providers without usable settings of their own. */
  setConfig(config: ActiveApiConfig): void {
    this.config = config;
  }

  /** Without a credential, the stored key counts again. */
  setProviderRuntimeCredential(provider: string, credential?: ProviderRuntimeCredential): void {
    if (credential) this.providerRuntimeCredentials.set(provider, credential);
    else this.providerRuntimeCredentials.delete(provider);
  }

  /** Returns false if there is no request. A cancelled one resolves with what it has received. */
  cancelOngoingRequest(): boolean {
    if (!this.currentRequestId) return false;
    // The id is not cleared here. The abort event that follows ends the request, and `end` clears
    // it.
    void window.desktopBridge.api.cancelStream(this.currentRequestId);
    return true;
  }

  /** Asks the default model. Throws only `ApiError`. */
  async chat(
    message: string | Partial<Omit<ChatMessage, 'role'>>,
    onProgress?: OnProgress,
    history: ChatMessage[] = [],
  ): Promise<ChatResult> {
    if (!this.config) {
      throw new ApiError('API configuration not set. Please configure your API settings in the settings menu.');
    }
    const model = store.getState().model.defaultSelectedModel;
    const provider = detectProvider(model.id, model.providerKey || model.provider);
    const { content = '', images } = typeof message === 'string' ? { content: message } : message;
    // A provider that is switched off, or lacks a key it needs, gives undefined and so falls back
    // to the general configuration.
    let config = this.getProviderConfig(provider) ?? this.config;
    if (provider === ProviderName.Copilot) config = await this.ensureGitHubCopilotRuntimeConfig(config);
    // A `credentialRef` is enough without a key, because it is handed to the bridge along with the
    // request.
    if (providerRequiresApiKey(provider) && !config.apiKey && !config.credentialRef) {
      throw new ApiError('API key is not configured. Please set your API key in the settings menu.');
    }
    const format = normalizeApiFormat(config.apiFormat);
    console.info('[api-chat]', provider, model.id, format, config.baseUrl);
    const question: ChatQuestion = {
      messages: [...history, { role: 'user', content, images }],
      model: model.id,
      config,
      seesImages: model.supportsImage === true,
    };
    if (format === ApiFormat.Gemini) return this.send(question, askGemini(question), onProgress);
    if (format === ApiFormat.Anthropic) return this.send(question, askAnthropic(question), onProgress);
    return this.chatWithOpenAICompatible(question, provider, onProgress);
  }

  private async chatWithOpenAICompatible(question: ChatQuestion, provider: string, onProgress?: OnProgress) {
    // Builds the request anew on each call, since the key is part of its headers and a retry needs
    // the fresh one.
    const ask = (asked: ChatQuestion) => this.send(asked, askOpenAI(asked, provider), onProgress);
    try {
      return await ask(question);
    } catch (error) {
      const isRefused = error instanceof ApiError && (error.statusCode === 401 || error.statusCode === 403);
      // Only a 401 or 403 from Copilot leads to a retry; everything else goes straight to the
      // caller.
      if (provider !== ProviderName.Copilot || !isRefused) throw error;
      console.info('[api-chat] Copilot auth error detected, attempting token refresh and retry');
      try {
        const fresh = await this.refreshCopilotToken();
        // Not wrapped in another retry, so a second refusal ends it. The `await` sends that
        // failure to the catch below, and the caller gets the first error.
        if (fresh) return await ask({ ...question, config: { ...question.config, ...fresh } });
      } catch (failure) {
        console.warn('[api-chat] Copilot token refresh failed, throwing original error:', failure);
      }
      throw error;
    }
  }

  private getProviderConfig(provider: string): ActiveApiConfig | undefined {
    const entry = configService.getConfig().providers?.[provider];
    if (!entry?.enabled) return undefined;
    const { credentialRef } = entry;
    if (!entry.apiKey && !credentialRef && providerRequiresApiKey(provider)) return undefined;
    const format = normalizeApiFormat(entry.apiFormat);
    const inPlan = entry.codingPlanEnabled === true && format !== ApiFormat.Gemini;
    // The plan may change the format as well as the address, so the result below uses
    // `effectiveFormat` and not the format from the settings.
    const endpoint = resolveCodingPlanBaseUrl(provider, inPlan, format, entry.baseUrl);
    const credential = this.providerRuntimeCredentials.get(provider);
    return {
      apiKey: credential?.apiKey || entry.apiKey,
      baseUrl: credential?.baseUrl || endpoint.baseUrl,
      provider,
      apiFormat: endpoint.effectiveFormat,
      credentialRef,
    };
  }

  private async ensureGitHubCopilotRuntimeConfig(config: ActiveApiConfig): Promise<ActiveApiConfig> {
    const known = this.providerRuntimeCredentials.get(ProviderName.Copilot);
    // A known token is used without a check of its age. If it is refused,
    // `chatWithOpenAICompatible` renews it.
    if (known?.apiKey) return { ...config, ...known };
    try {
      const fresh = await this.refreshCopilotToken();
      if (fresh) return { ...config, ...fresh };
    } catch (error) {
      console.warn('[api-chat] Copilot token refresh failed:', error);
    }
    // When no token could be fetched, a key that is already in the configuration is still tried.
    if (config.apiKey) return config;
    throw new ApiError('GitHub Copilot authentication is not available. Please sign in again.');
  }

  private async refreshCopilotToken(): Promise<ProviderRuntimeCredential | undefined> {
    const answer = await window.desktopBridge.githubCopilot.refreshToken();
    if (!answer.success) {
      console.warn('[api-chat] Copilot token refresh returned an error:', answer.error);
      return undefined;
    }
    const { token, baseUrl } = answer;
    if (!token) return undefined;
    // `baseUrl` is left out when empty, so that spreading the credential over a configuration does
    // not erase its address.
    const credential = { apiKey: token, ...(baseUrl && { baseUrl }) };
    this.setProviderRuntimeCredential(ProviderName.Copilot, credential);
    return credential;
  }

  /** Sends one request and reads its stream. */
  private send({ config }: ChatQuestion, request: ChatRequest, onProgress?: OnProgress): Promise<ChatResult> {
    this.cancelOngoingRequest();
    const requestId = crypto.randomUUID();
    this.currentRequestId = requestId;
    const { api } = window.desktopBridge;
    // `take` adds to this object in place, and progress reports and the final result read from it.
    const answer = { content: '', reasoning: '' };
    const resultOf = (content: string): ChatResult => ({
      content,
      ...(answer.reasoning && { reasoning: answer.reasoning }),
    });

    return new Promise((resolve, reject) => {
      // Every outcome goes through here. Removing the listeners first means that later events for
      // this request reach nobody.
      const end = (settle: () => void) => {
        for (const remove of listeners) remove();
        // A cancelled request may end after its successor has started, and must not clear the
        // successor's id.
        if (this.currentRequestId === requestId) this.currentRequestId = undefined;
        settle();
      };
      const fail = (message: string, status?: number) => end(() => reject(new ApiError(message, status)));
      const parser = createParser({
        onEvent({ data }) {
          // The end marker of OpenAI's streams is not JSON and would otherwise be logged as a
          // broken message.
          if (data === '[DONE]') return;
          const event = parseJson(data);
          if (!isRecord(event)) return console.warn('Failed to parse SSE message:', data.slice(0, 200));
          request.take(event, answer);
          onProgress?.(answer.content, answer.reasoning || undefined);
        },
      });
      // Registered before `stream` is called, so that no early chunk is missed.
      const listeners = [
        api.onStreamData(requestId, chunk => {
          try {
            parser.feed(chunk);
          } catch (error) {
            // Fails before it cancels: if the abort event came first, the promise would resolve
            // with a partial answer instead of rejecting.
            fail(errorText(error));
            void api.cancelStream(requestId);
          }
        }),
        api.onStreamDone(requestId, () =>
          answer.content
            ? end(() => resolve(resultOf(answer.content)))
            : fail('No content received from the API. Please try again.'),
        ),
        api.onStreamError(requestId, message => fail(message)),
        api.onStreamAbort(requestId, () => end(() => resolve(resultOf(answer.content || 'Response was stopped.')))),
      ];
      console.info('[api-chat]', config.baseUrl, request.url);
      api
        .stream({
          url: request.url,
          method: 'POST',
          headers: { 'Content-Type': 'application/json', ...request.headers },
          body: JSON.stringify(request.body),
          requestId,
          credentialRef: config.credentialRef,
        })
        // After an abort the promise is settled, and this changes nothing.
        .then(({ ok, status, error }) => !ok && fail(hideSecret(messageOf(error), config.apiKey), status))
        .catch(error => fail(errorText(error, 'Network error')));
    });
  }
}

/**
 * `{"error":{"message":"slow"}}` gives `slow`, text that is not JSON is returned as it is, and
 * `{}` or an empty answer gives the general message.
 */
function messageOf(answer = ''): string {
  const parsed = parseJson(answer);
  if (parsed === undefined) return answer || 'API request failed';
  const { message } = recordOf(recordOf(parsed).error);
  return typeof message === 'string' && message ? message : 'API request failed';
}

/**
 * Users of this instance share its one open request, so a chat from one place cancels a chat from
 * another.
 */
export const apiService = new ApiService();

/** Takes key and address from the settings. */
export function configureApiService(): void {
  // Copies the current values, so it has to run again after they change. No format is passed on,
  // which makes this fallback use Anthropic's.
  const { key, baseUrl } = configService.getConfig().api;
  apiService.setConfig({ apiKey: key, baseUrl });
}
