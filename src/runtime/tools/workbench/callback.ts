import type { OpenClawConfig } from '@shared/runtime';

/** Address of the workbench for calls from plug-ins. */
export interface Callback {
  url: string;
  secret: string;
  timeoutMs?: number;
}

export function callbackOf(config: OpenClawConfig, pluginId: string): Callback | undefined {
  const entry = config.plugins?.entries?.[pluginId];
  const { callbackUrl, secret, requestTimeoutMs } = entry?.config ?? {};
  if (entry?.enabled === false || typeof callbackUrl !== 'string' || typeof secret !== 'string') return undefined;
  return { url: callbackUrl, secret, ...(typeof requestTimeoutMs === 'number' && { timeoutMs: requestTimeoutMs }) };
}

/**
 * Calls the workbench once. No retries, because it may already have asked the user or started to generate. Errors have
 * the same format as answers, so the status doesn't matter.
 */
export async function callWorkbench(
  { url, secret }: Callback,
  secretHeader: string,
  body: object,
  timeoutMs: number,
  stopped: AbortSignal,
): Promise<any> {
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', [secretHeader]: secret },
    body: JSON.stringify(body),
    signal: AbortSignal.any([stopped, AbortSignal.timeout(timeoutMs)]),
  });
  return response.json();
}
