/*
 * Forwards a chat completions body unchanged and streams the provider's answer back, sending at
 * most twice. A status that calls for a new key leads to one renewal, whose outcome decides what
 * the client gets: the first answer, a 503 or the answer to a second attempt. That second answer
 * is relayed whatever its status, so a key that is refused again can't cause a loop.
 */
import { sanitizeUrlForLog } from '@main/ground/logSanitizer';
import { errorText } from '@shared/errorText';
import { ProviderName } from '@shared/providers';
import { COPILOT_API_HEADERS } from '@shared/providers/copilotHeaders';
import type { FastifyReply } from 'fastify';
import { chatCompletionsUrl, relay, whileClientListens } from './passthrough';
import { sendError } from './sendError';
import { LOGIN_UNAVAILABLE, type ProxyState, renewKey, shouldRefreshProxyToken, type UpstreamConfig } from './upstream';

/** Sends a request for chat completions on as it is, with the provider's key. */
export async function passToProvider(body: string, reply: FastifyReply, state: ProxyState, upstream: UpstreamConfig) {
  const { provider } = upstream;
  const url = chatCompletionsUrl(upstream.baseURL);
  const signal = whileClientListens(reply);
  // Headers are built on each call, so the second attempt reads upstream.apiKey again after
  // renewKey instead of repeating the first Authorization header.
  const send = () => {
    const headers = {
      'Content-Type': 'application/json',
      ...(upstream.apiKey && { Authorization: `Bearer ${upstream.apiKey}` }),
      ...(provider === ProviderName.Copilot && COPILOT_API_HEADERS),
    };
    return state.fetch(url, { method: 'POST', headers, body, signal });
  };
  console.info(`[CoworkProxy] OpenAI passthrough → ${sanitizeUrlForLog(url)} (provider: ${provider})`);
  try {
    const answer = await send();
    if (!shouldRefreshProxyToken(state, upstream, answer.status)) return relay(reply, answer);
    const renewal = await renewKey(state, upstream, 'OpenAI passthrough');
    if (renewal === 'failed') return relay(reply, answer);
    // Only now is the first answer given up, since a failed renewal still relays its body.
    await answer.body?.cancel();
    if (renewal === 'unavailable') return sendError(reply, 503, 'service_unavailable', LOGIN_UNAVAILABLE);
    const retried = await send();
    console.info(`[CoworkProxy] OpenAI passthrough: retry status=${retried.status}`);
    return relay(reply, retried);
  } catch (error) {
    console.error('[CoworkProxy] OpenAI passthrough error:', error);
    return sendError(reply, 502, 'api_error', errorText(error, 'Upstream error'));
  }
}
