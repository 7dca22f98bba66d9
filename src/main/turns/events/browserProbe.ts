/*
 * Sends two requests to the browser control port on this machine and logs the status, the time
 * taken and the start of each body. Nothing is awaited or returned, and a failed request ends as a
 * log line.
 */
import { BROWSER_PORT_OFFSET } from '@shared/runtime';
import type { Turns } from '../turns';

/**
 * Holds for each request separately and includes reading its body.
 */
const PROBE_TIMEOUT_MS = 5_000;
const BODY_MAX_CHARS = 500;

/** Notes in the log whether the runtime's browser control answers, beside the agent's use of it. */
export function probeBrowserControlService({ engine }: Turns, toolCallId: string, phase: string): void {
  const { port, token } = engine.getGatewayConnectionInfo();
  const name = `[OpenClawRuntime] browser probe (${toolCallId}/${phase}):`;
  if (!port || !token) {
    console.log(name, 'no gateway connection info');
    return;
  }
  // Both requests are timed from here, up to the end of the body.
  const startedAt = Date.now();
  for (const path of ['/status', '/']) {
    fetch(`http://127.0.0.1:${port + BROWSER_PORT_OFFSET}${path}`, {
      headers: { Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    })
      .then(async response => {
        const body = (await response.text()).slice(0, BODY_MAX_CHARS);
        console.log(name, path, response.status, `${Date.now() - startedAt}ms`, body);
      })
      .catch(error => console.log(name, path, 'failed:', error instanceof Error ? error.message : error));
  }
}
