/*
 * Checks whether a provider's settings work by sending one request through the desktop bridge.
 * Missing or damaged settings end the test before any network call; then the access is renewed
 * where the provider needs it, the request is built and the answer is judged. Each return goes
 * through `end`, which reports the outcome and builds the result.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { errorText } from '@shared/errorText';
import { ProviderName } from '@shared/providers';
import { withTimeLimit } from '@shared/withTimeLimit';
import { reportAnalytics } from '@window/services/analytics';
import { t } from '@window/services/i18n';
import { getProviderDisplayName, isCustomProvider } from '@window/services/providers/keys';
import { buildTestRequest, findTestFailure, isKeyDamaged, lacksKey, resolveTestEndpoint } from './rules/connectionTest';
import { renewCopilotAccess } from './signIn/copilot';
import { describeFailure } from './signIn/describeFailure';

const TIME_LIMIT_MS = 120_000;

export interface TestResult {
  provider: string;
  success: boolean;
  /** Of the server's answer, when it refused. */
  status?: number;
  message: string;
}

/** Sends a small request to the provider's first model. Never throws; an error is part of the result. */
export async function testConnection(key: string, provider: ProviderConfig): Promise<TestResult> {
  const endpoint = resolveTestEndpoint(key, provider);
  // The reason alone decides about success: `end('http_error', text, 401)` gives `success: false`
  // with status 401, while `end(undefined, text)` gives `success: true` and no status.
  const end = (failureReason?: string, message = '', statusCode?: number): TestResult => {
    reportAnalytics({
      action: 'vudizizad_custom_model_connection_tested',
      source: 'model_settings',
      providerKey: key,
      providerKind: isCustomProvider(key) ? 'custom' : 'built_in',
      apiFormat: endpoint.format,
      result: failureReason ? 'failed' : 'success',
      failureReason,
      statusCode,
    });
    return { provider: key, success: !failureReason, message, status: statusCode };
  };

  if (lacksKey(key, provider)) return end('missing_api_key', t('apiKeyRequired'));
  if (isKeyDamaged(provider)) return end('unknown', t('apiKeyDamaged'));
  const model = provider.models?.[0];
  if (!model) return end('missing_model', t('noModelsConfigured'));
  if (!endpoint.baseUrl.trim()) return end('unknown', t('testNeeds', { what: t('baseUrl') }));
  // The provider's own key and the endpoint's address hold unless the renewal replaces both. The
  // renewal has its own `try`, so its failure is not reported as a `network_error`.
  let access = { apiKey: provider.apiKey, baseUrl: endpoint.baseUrl };
  try {
    if (key === ProviderName.Copilot) access = await renewCopilotAccess();
  } catch (error) {
    return end('unknown', describeFailure(errorText(error)));
  }
  const { apiKey, baseUrl } = access;
  try {
    const options = buildTestRequest(key, { ...provider, apiKey }, model.id, { ...endpoint, baseUrl });
    const request = window.desktopBridge.api.fetch(options);
    const answer = await withTimeLimit(request, TIME_LIMIT_MS, t('connectionTimedOut'));
    const failure = findTestFailure(answer, apiKey);
    // Compared with `undefined`, so that even an empty failure text counts as a refusal.
    if (failure !== undefined) return end('http_error', failure, answer.status);
    return end(undefined, t('providerEnabledByTest', { name: getProviderDisplayName(key, provider) }));
  } catch (error) {
    return end('network_error', errorText(error, t('connectionFailed')));
  }
}
