/*
 * Decides whether a gateway answers on a loopback port. `isGatewayHealthy` starts a plain TCP
 * connect and one HTTP request per path at the same time, and a single success among them is
 * enough. Failures become values, `false` or a result with `healthy: false`, so one refused
 * request does not reject the whole `Promise.all`.
 */
import http from 'node:http';
import net from 'node:net';
import { errorText } from '@shared/errorText';

const PROBE_TIMEOUT_MS = 1500;
const PROBE_PATHS = ['/health', '/healthz', '/ready', '/'];

/** Returns the HTTP status. Doesn't use `fetch`, whose parser would keep ten megabytes of memory. */
function fetchWithTimeout(url: string, timeoutMs: number): Promise<number> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(timeoutMs);
    const request = http.get(url, { agent: false, signal, headers: { 'Cache-Control': 'no-cache' } }, response => {
      // Only the status is wanted, so the body is dropped unread.
      response.destroy();
      resolve(response.statusCode!);
    });
    request.once('error', reject);
  });
}

export function isPortReachable(host: string, port: number, timeoutMs = 1200): Promise<boolean> {
  return new Promise(resolve => {
    const socket = net.connect({ host, port });
    // Timeout, connect and error all end here. A promise settles once, so the first of them
    // decides.
    const answer = (reachable: boolean) => {
      socket.destroy();
      resolve(reachable);
    };
    socket.setTimeout(timeoutMs, () => answer(false));
    socket.once('connect', () => answer(true));
    socket.once('error', () => answer(false));
  });
}

/** Accepts any response below 500 on one of the paths, or just an open port. */
export async function isGatewayHealthy(port: number, verbose = false): Promise<boolean> {
  const [reachable, ...answers] = await Promise.all([
    isPortReachable('127.0.0.1', port, PROBE_TIMEOUT_MS),
    ...PROBE_PATHS.map(path => probe(`http://127.0.0.1:${port}${path}`)),
  ]);
  const healthy = reachable || answers.some(answer => answer.healthy);
  if (verbose && !healthy) {
    const details = answers.map(answer => `${answer.url}=${answer.detail}`).join(', ');
    console.log(`[OpenClaw] health probe details: tcp=unreachable, ${details}`);
  }
  return healthy;
}

async function probe(url: string) {
  try {
    const status = await fetchWithTimeout(url, PROBE_TIMEOUT_MS);
    // A 404 counts as healthy, because something answered; a 503 does not.
    return { url, healthy: status < 500, detail: `${status}` };
  } catch (error) {
    return { url, healthy: false, detail: errorText(error) };
  }
}
