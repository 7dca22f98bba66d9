import type { FastifyReply } from 'fastify';
import { COPILOT_EDITOR_HEADERS, chatCompletionsUrl, type Fetch, relay, whileClientListens } from './passthrough';
import { sendError } from './sendError';

export interface CopilotTokenState {
  copilotToken: string;
  baseUrl: string;
}

/** Provides the short-lived token of the user's Copilot account. */
export interface CopilotTokens {
  getCurrentCopilotToken(): CopilotTokenState | null;
  refreshCopilotTokenNow(): Promise<CopilotTokenState>;
}

export const NO_COPILOT_ACCOUNT: CopilotTokens = {
  getCurrentCopilotToken: () => null,
  refreshCopilotTokenNow: () => Promise.reject(new Error('Nobody is signed in to GitHub Copilot')),
};

export async function passToCopilot(body: string, reply: FastifyReply, tokens: CopilotTokens, fetch: Fetch) {
  let state: CopilotTokenState;
  try {
    state = tokens.getCurrentCopilotToken() ?? (await tokens.refreshCopilotTokenNow());
  } catch (error) {
    console.warn('[CoworkProxy] Copilot passthrough: no token available and refresh failed:', error);
    return sendError(reply, 503, 'service_unavailable', 'Copilot token unavailable');
  }
  const signal = whileClientListens(reply);
  const send = ({ baseUrl, copilotToken }: CopilotTokenState) => {
    const url = chatCompletionsUrl(baseUrl);
    console.info('[CoworkProxy] Copilot passthrough →', url);
    const headers = {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${copilotToken}`,
      ...COPILOT_EDITOR_HEADERS,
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
    return relay(reply, answer);
  }
}
