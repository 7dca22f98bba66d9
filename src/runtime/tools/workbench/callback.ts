import type { OpenClawConfig } from '@shared/runtime';

/** Where the workbench listens for a plug-in's calls. */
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
 * One call, never repeated: the workbench may have begun to ask or to generate. Error answers have a body of the same
 * form, so the status is not looked at.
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
