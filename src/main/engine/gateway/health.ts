import net from 'node:net';

const PROBE_TIMEOUT_MS = 1500;
const PROBE_PATHS = ['/health', '/healthz', '/ready', '/'];

export async function fetchWithTimeout(url: string, timeoutMs: number): Promise<Response> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), timeoutMs);
  try {
    return await fetch(url, { cache: 'no-store', signal: abort.signal });
  } finally {
    clearTimeout(timer);
  }
}

export function isPortReachable(host: string, port: number, timeoutMs = 1200): Promise<boolean> {
  return new Promise(resolve => {
    const socket = net.connect({ host, port });
    const answer = (reachable: boolean) => {
      socket.destroy();
      resolve(reachable);
    };
    socket.setTimeout(timeoutMs, () => answer(false));
    socket.once('connect', () => answer(true));
    socket.once('error', () => answer(false));
  });
}

/** Any sign of life counts: an answer below 500 on one of the paths, or an open port. */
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
    const response = await fetchWithTimeout(url, PROBE_TIMEOUT_MS);
    await response.body?.cancel();
    return { url, healthy: response.status < 500, detail: String(response.status) };
  } catch (error) {
    return { url, healthy: false, detail: error instanceof Error ? error.message : String(error) };
  }
}
