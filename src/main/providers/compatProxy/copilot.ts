import { AccountRefusedError, type CopilotAccess, type CopilotTokens } from '@main/accounts/types';
import type { Fetch } from '@main/ground/fetchSecurely';
import { COPILOT_API_HEADERS } from '@shared/providers/copilotHeaders';
import type { FastifyReply } from 'fastify';
import { chatCompletionsUrl, relay, whileClientListens } from './passthrough';
import { sendError } from './sendError';

export const getCopilotAccess = async (tokens: CopilotTokens): Promise<CopilotAccess> =>
  tokens.getCurrentCopilotToken() ?? tokens.refreshCopilotTokenNow();

export async function passToCopilot(body: string, reply: FastifyReply, tokens: CopilotTokens, fetch: Fetch) {
  let state: CopilotAccess;
  try {
    state = await getCopilotAccess(tokens);
  } catch (error) {
    console.warn('[CoworkProxy] Copilot passthrough: no token available and refresh failed:', error);
    if (error instanceof AccountRefusedError) throw error;
    return sendError(reply, 503, 'service_unavailable', 'Copilot token unavailable');
  }
  const signal = whileClientListens(reply);
  const send = ({ baseUrl, copilotToken }: CopilotAccess) => {
    const url = chatCompletionsUrl(baseUrl);
    console.info('[CoworkProxy] Copilot passthrough →', url);
    const headers = {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${copilotToken}`,
      ...COPILOT_API_HEADERS,
    };
    return fetch(url, { method: 'POST', headers, body, signal });
  };

  const answer = await send(state);
  if (answer.status !== 401 && answer.status !== 403) return relay(reply, answer);
  console.info('[CoworkProxy] Copilot passthrough: auth error, refreshing token and retrying...');
  try {
    const retried = await send(await tokens.refreshCopilotTokenNow());
    console.info(`[CoworkProxy] Copilot passthrough: retry status=${retried.status}`);
    await answer.body?.cancel();
    return relay(reply, retried);
  } catch (error) {
    console.warn('[CoworkProxy] Copilot passthrough: token refresh failed:', error);
    if (!(error instanceof AccountRefusedError)) return relay(reply, answer);
    await answer.body?.cancel();
    throw error;
  }
}

/** Worded so that the user is told to sign in again where that helps. */
export function refuseCopilot(reply: FastifyReply, { status, message }: AccountRefusedError) {
  const reason = status === 401 ? 'the token of the sign-in is invalid or expired' : message;
  return sendError(reply, status, 'authentication_error', `Copilot token unavailable: ${reason}`);
}
