/*
 * Sends requests with Node's own HTTP modules and gives the answers back as standard `Response`
 * objects. A call is first normalized by a `Request`, then `follow` repeats `send` and `nextStep`
 * until an answer is final, and `toResponse` wraps that one. Bodies that are not streams are held
 * in a buffer, because a redirect or a lost connection may need them again. The calls of one fetch
 * share an agent with its idle connections.
 */
import { type ClientRequest, type IncomingMessage, request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { Readable } from 'node:stream';
import { ProxyAgent } from 'proxy-agent';
import type { Proxies } from './proxies';

const MAX_REDIRECTS = 20;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
/**
 * `Response` throws when it is given a body with such a status, for example 204.
 */
const WITHOUT_BODY = new Set([101, 204, 205, 304]);

/** A `fetch` that uses the user's proxies and streams bodies. */
export function createFetch(proxies: Proxies): (url: string, init?: RequestInit) => Promise<Response> {
  const agent = new ProxyAgent({
    keepAlive: true,
    // A SOCKS 5 proxy gets the name of the host, because often only the network behind it knows the name.
    getProxyForUrl: async url => (await proxies.find(url)).replace(/^socks5:/, 'socks5h:'),
  });

  return async (url, init = {}) => {
    // `Request` checks the address, writes header names in lower case and adds the content type of
    // a text body. It refuses a stream without `duplex`.
    const request = new Request(url, { ...init, ...(isStream(init.body) && { duplex: 'half' }) } as RequestInit);
    const headers = Object.fromEntries(request.headers);
    // Nothing here unpacks an answer, so servers are asked for plain bytes unless the caller names
    // an encoding.
    headers['accept-encoding'] ??= 'identity';
    headers.accept ??= '*/*';
    const body = isStream(init.body)
      ? Readable.fromWeb(request.body as any)
      : request.body && Buffer.from(await request.arrayBuffer());
    const first = { url: request.url, method: request.method, headers, body };
    // The request's own signal misses an abort once the request is garbage collected.
    return follow(agent, first, init.signal ?? request.signal, request.redirect);
  };
}

/**
 * One request in a chain of redirects. A buffer can be sent repeatedly, a `Readable` only once.
 */
interface Step {
  url: string;
  method: string;
  headers: Record<string, string>;
  body: Readable | Buffer | null;
}

const isStream = (body: unknown): body is ReadableStream => body instanceof ReadableStream;

async function follow(agent: ProxyAgent, first: Step, signal: AbortSignal, mode: RequestRedirect): Promise<Response> {
  let step = first;
  // `hops` counts the redirects followed so far: 20 are allowed, which makes up to 21 requests,
  // and the 21st redirect ends in the error below.
  for (let hops = 0; hops <= MAX_REDIRECTS; hops++) {
    const answer = await send(agent, step, signal);
    const { location } = answer.headers;
    if (mode === 'manual' || !location || !REDIRECTS.has(answer.statusCode!)) return toResponse(answer, step, hops);
    // Drain the unwanted body, since an unread one would keep its connection busy.
    answer.resume();
    if (mode === 'error') throw new TypeError(`${first.url} leads elsewhere, which was not wanted.`);
    // Some servers send unencoded UTF-8, which Node reads as Latin-1.
    const target = new URL(Buffer.from(location, 'latin1').toString('utf8'), step.url);
    step = nextStep(step, answer.statusCode!, target);
  }
  throw new TypeError(`${first.url} leads from one address to the next without end.`);
}

function nextStep(step: Step, status: number, target: URL): Step {
  if (!/^https?:$/.test(target.protocol)) throw new TypeError(`A redirect to ${target.protocol} was refused.`);
  const headers = { ...step.headers };
  // The origin includes scheme and port. Headers are copied from the previous step, so dropped
  // credentials stay away even if the chain returns to the first site.
  if (target.origin !== new URL(step.url).origin) {
    // Credentials are for the first site only.
    for (const name of ['authorization', 'cookie', 'proxy-authorization']) delete headers[name];
  }
  // A 303 turns PUT into GET but leaves HEAD; 301 and 302 change only POST; 307 and 308 keep the
  // method and the body.
  const asGet = status === 303 ? step.method !== 'HEAD' : status < 303 && step.method === 'POST';
  if (!asGet) {
    if (step.body instanceof Readable) throw new TypeError('A redirect asks for a body again that is spent.');
    return { ...step, url: target.href, headers };
  }
  for (const name of Object.keys(headers)) if (name.startsWith('content-')) delete headers[name];
  return { url: target.href, method: 'GET', headers, body: null };
}

function send(agent: ProxyAgent, step: Step, signal: AbortSignal): Promise<IncomingMessage> {
  const { url, method, headers, body } = step;
  return new Promise((resolve, reject) => {
    const request = url.startsWith('https:') ? requestHttps : requestHttp;
    let isAnswered = false;
    const outgoing: ClientRequest = request(url, { method, headers, agent, signal }, answer => {
      isAnswered = true;
      resolve(answer);
    });
    outgoing.on('error', (error: NodeJS.ErrnoException) => {
      // The promise is settled by now. The listener must stay nevertheless, because Node throws an
      // `error` event that nobody listens to.
      if (isAnswered) return;
      if (signal.aborted) return reject(signal.reason);
      // A server may close an idle connection at the moment in which we use it again.
      const wasIdle = outgoing.reusedSocket && (error.code === 'ECONNRESET' || error.code === 'EPIPE');
      // The repeat may hit another idle connection and repeat again; it ends at the latest with a
      // new one, where `reusedSocket` is false. A stream is already partly used and cannot be
      // repeated.
      if (wasIdle && !(body instanceof Readable)) return resolve(send(agent, step, signal));
      reject(new TypeError('fetch failed', { cause: error }));
    });
    // `pipe` does not pass on errors, so a failing body has to end the request explicitly.
    if (body instanceof Readable) body.on('error', error => outgoing.destroy(error)).pipe(outgoing);
    else outgoing.end(body);
  });
}

function toResponse(answer: IncomingMessage, step: Step, hops: number): Response {
  const headers = new Headers();
  // Names and values alternate in `rawHeaders`. Appending them pair by pair keeps several
  // `Set-Cookie` headers apart.
  for (let i = 0; i < answer.rawHeaders.length; i += 2) {
    headers.append(answer.rawHeaders[i]!, answer.rawHeaders[i + 1]!);
  }
  const status = answer.statusCode!;
  const bare = WITHOUT_BODY.has(status) || step.method === 'HEAD';
  if (bare) answer.resume();
  const body = bare ? null : (Readable.toWeb(answer) as unknown as ReadableStream);
  const response = new Response(body, { status, statusText: answer.statusMessage, headers });
  // Whoever follows redirects in our place says so afterwards.
  const redirected = { value: hops > 0, configurable: true };
  // A constructed `Response` has an empty `url` and `redirected` false, both read-only, so own
  // properties cover them.
  Object.defineProperties(response, { url: { value: step.url }, redirected });
  return response;
}
