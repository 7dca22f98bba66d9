/*
 * Builds the smallest JSON body that shows whether a provider's model answers, either for the
 * Responses API or for chat completions. A chat body carries its token limit under the name that
 * the model accepts, and the runtime profile is asked before the general rule for that name.
 */
import type { ProviderModel } from '@shared/app/appConfig';
import { ModelRuntimeProfile, OpenClawApi, ProviderName, resolveModelRuntimeProfile } from '@shared/providers';
import { isCustomProvider } from './keys';

/** Output tokens that a connection test may cost. */
export const CONNECTIVITY_TEST_TOKEN_BUDGET = 64;

/** Newer models of OpenAI refuse `max_tokens`. */
export function shouldUseMaxCompletionTokensForOpenAI(key: string, modelId = ''): boolean {
  // Matches the lower-cased text after the last slash, so `openai/GPT-5-mini` is tested as
  // `gpt-5-mini`.
  return key === ProviderName.OpenAI && /^(?:gpt-5|o1|o3|o4)/.test(modelId.toLowerCase().split('/').at(-1)!);
}

export function buildOpenAIConnectionTestRequestBody(
  key: string,
  { id: model }: Pick<ProviderModel, 'id'>,
  usesResponsesApi: boolean,
) {
  if (usesResponsesApi) {
    const input = [{ role: 'user', content: [{ type: 'input_text', text: 'Hi' }] }];
    return { model, input, max_output_tokens: CONNECTIVITY_TEST_TOKEN_BUDGET };
  }
  const request = { model, messages: [{ role: 'user', content: 'Hi' }] };
  const profile = resolveModelRuntimeProfile({
    source: isCustomProvider(key) ? 'custom' : 'built-in',
    providerId: key,
    modelId: model,
    api: OpenClawApi.OpenAICompletions,
  });
  // Decided before the provider key is looked at, so this profile keeps `max_tokens` even under
  // the OpenAI key.
  if (profile === ModelRuntimeProfile.MoonshotKimiK3) {
    return { ...request, max_tokens: CONNECTIVITY_TEST_TOKEN_BUDGET, reasoning_effort: 'max' };
  }
  const limit = shouldUseMaxCompletionTokensForOpenAI(key, model) ? 'max_completion_tokens' : 'max_tokens';
  return { ...request, [limit]: CONNECTIVITY_TEST_TOKEN_BUDGET };
}
