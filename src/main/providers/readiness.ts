/*
 * Finds out whether the current model answers by sending it one tiny prompt. The probe first picks
 * a configuration and a protocol, then builds the matching request, sends it under a time limit
 * and turns the outcome into a result. A refusal can still count as success when it shows that the
 * model was reached.
 */
import { errorText } from '@shared/errorText';
import { hideSecret } from '@shared/hideSecret';
import { ProviderAuthType, ProviderName } from '@shared/providers';
import { extractApiErrorSnippet, isOutputLimitReached } from '@shared/providers/apiErrorSnippet';
import { buildAnthropicMessagesUrl, buildGeminiGenerateContentUrl } from '@shared/providers/modelUrls';
import type { ApiConfigResolver } from './apiConfigResolver';

const COWORK_MODEL_PROBE_TIMEOUT_MS = 20_000;
const PROMPT = 'Reply with "ok".';
/** Some models refuse a smaller limit. */
const MAX_OUTPUT_TOKENS = 16;

type ApiConfigs = Pick<ApiConfigResolver, 'resolveRawApiConfig' | 'resolveCurrentApiConfig'>;

/**
 * The protocol selects the request builder. It can differ from the provider's own format, since
 * the proxy accepts Anthropic requests for providers in OpenAI's format.
 */
interface ProbeConfig {
  protocol: 'anthropic' | 'gemini_native';
  apiKey: string;
  baseURL: string;
  model: string;
}

type ProbeResult = { ok: true } | { ok: false; error: string };

/** The runtime holds the tokens of these sign-ins, so only it can ask their models. */
const SIGN_INS_OF_THE_RUNTIME: readonly (string | undefined)[] = [ProviderName.OpenAI, ProviderName.Xai];

/** Sends a small request to the current model, to find out whether it answers. Never throws. */
export async function probeCoworkModelReadiness(
  apiConfigs: ApiConfigs,
  timeoutMs = COWORK_MODEL_PROBE_TIMEOUT_MS,
): Promise<ProbeResult> {
  const { providerMetadata } = apiConfigs.resolveRawApiConfig();
  const { authType, providerName } = providerMetadata ?? {};
  // This has to come before a configuration is chosen, as there is no request this process could
  // send for such a sign-in. Its result says nothing about whether the model answers.
  if (authType === ProviderAuthType.OAuth && SIGN_INS_OF_THE_RUNTIME.includes(providerName)) return { ok: true };

  const { config, error } = resolveSessionTitleApiConfig(apiConfigs);
  if (!config) return { ok: false, error: error ?? 'API configuration not found.' };
  // One signal limits the whole exchange, including the reading of an error body, and its time
  // starts here.
  const signal = AbortSignal.timeout(timeoutMs);
  try {
    const { url, ...request } = config.protocol === 'anthropic' ? anthropicRequest(config) : geminiRequest(config);
    const answer = await fetch(url, { method: 'POST', signal, ...request });
    if (answer.ok) {
      // The status is enough, so the rest of the answer is dropped instead of being downloaded.
      await answer.body?.cancel();
      return { ok: true };
    }
    // If the body can't be read, the refusal is judged by its status alone.
    const body = await answer.text().catch(() => '');
    // Providers may repeat the key in their message. It is masked before a snippet is cut out,
    // while it is still in one piece.
    return judgeRefusal(answer.status, hideSecret(body, config.apiKey));
  } catch (thrown) {
    // Rounded up so that a limit below one second isn't shown as 0s: 900 ms gives 1, 20,000 ms
    // gives 20.
    const seconds = Math.ceil(timeoutMs / 1_000);
    return {
      ok: false,
      error: signal.aborted
        ? `Model validation timed out after ${seconds}s.`
        : `Model validation failed: ${errorText(thrown)}`,
    };
  }
}

/** Chooses whom to ask, and in which format. Providers in OpenAI's format are reached through the loopback proxy. */
export function resolveSessionTitleApiConfig(apiConfigs: ApiConfigs): { config: ProbeConfig | null; error?: string } {
  const raw = apiConfigs.resolveRawApiConfig();
  const { providerName, authType } = raw.providerMetadata ?? {};
  // Gemini is asked directly in its own format. Without a raw configuration the code goes on, so
  // that the resolver below can supply the error.
  if (raw.config && providerName === ProviderName.Gemini) {
    return { config: { ...raw.config, protocol: 'gemini_native' } };
  }
  // With a Minimax sign-in the raw address is used in Anthropic's format, even if the stored
  // format is OpenAI's.
  const byMinimaxSignIn = providerName === ProviderName.Minimax && authType === ProviderAuthType.OAuth;
  const { config, error } = byMinimaxSignIn ? raw : apiConfigs.resolveCurrentApiConfig();
  return config ? { config: { ...config, protocol: 'anthropic' } } : { config: null, error: error ?? raw.error };
}

const JSON_TYPE = { 'Content-Type': 'application/json' };

/**
 * The caller takes url out of the result and passes everything else to fetch as options, so only
 * fetch options may be added beside it.
 */
const anthropicRequest = ({ baseURL, apiKey, model }: ProbeConfig) => ({
  url: buildAnthropicMessagesUrl(baseURL),
  headers: { ...JSON_TYPE, 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
  body: JSON.stringify({ model, max_tokens: MAX_OUTPUT_TOKENS, messages: [{ role: 'user', content: PROMPT }] }),
});

const geminiRequest = ({ baseURL, apiKey, model }: ProbeConfig) => ({
  url: buildGeminiGenerateContentUrl(baseURL, model),
  headers: { ...JSON_TYPE, 'x-goog-api-key': apiKey },
  body: JSON.stringify({
    contents: [{ role: 'user', parts: [{ text: PROMPT }] }],
    generationConfig: { maxOutputTokens: MAX_OUTPUT_TOKENS },
  }),
});

function judgeRefusal(status: number, body: string): ProbeResult {
  // Reaching the output limit means that the model did work on the prompt, which is likely with so
  // few tokens.
  if (isOutputLimitReached(body)) return { ok: true };
  const snippet = extractApiErrorSnippet(body);
  const error = snippet
    ? `Model validation failed (${status}): ${snippet}`
    : `Model validation failed with status ${status}.`;
  return { ok: false, error };
}
