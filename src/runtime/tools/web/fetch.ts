/*
 * Fetches a page over http or https and returns it as readable text, or a failure result saying
 * why not. `run` checks the scheme and starts the clock, then `fetchPage` follows redirects by
 * hand, so that the host of each hop is checked before it is requested. The final answer goes
 * through `readText`, which decodes a limited number of bytes, and `describe`, which converts
 * HTML. Whatever is thrown on the way ends in the catch of `run`. The dispatcher belongs to a
 * single call and is destroyed with it.
 */
import { RuntimeTool, type WebFetchConfig } from '@shared/runtime';
import { proxyFault } from '../../proxy';
import { failure, textResult } from '../results';
import type { Tool, ToolResult } from '../types';
import { guardedLookup, publicAddresses, refuseWrittenHost } from './addresses';

const TIMEOUT_SECONDS = 30;
const MAX_REDIRECTS = 5;
const MAX_CHARS = 50_000;
const MAX_BYTES = 4 * 1024 * 1024;
/** How much to show of an error page. */
const ERROR_CHARS = 500;
const USER_AGENT = 'Mozilla/5.0 (compatible; openclaw)';

export function createWebFetchTool(config: WebFetchConfig = {}): Tool {
  const { timeoutSeconds = TIMEOUT_SECONDS } = config;
  return {
    name: RuntimeTool.WebFetch,
    description: 'Fetches a page from the internet as readable text. Cannot reach this machine or its network.',
    parameters: { type: 'object', properties: { url: { type: 'string' } }, required: ['url'] },
    sideBySide: true,
    async run({ url }: { url: string }, { stopped }) {
      if (!URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol)) return failure('Only http and https URLs.');
      // One clock for the whole call: redirects and reading the body count too, not just the first
      // answer.
      const late = AbortSignal.timeout(timeoutSeconds * 1_000);
      try {
        return await fetchPage(new URL(url), config, AbortSignal.any([stopped, late]));
      } catch (error) {
        if (late.aborted) return failure(`No complete answer within ${timeoutSeconds} s.`);
        return failure(`Fetching failed: ${deepestReason(error)}.`);
      }
    },
  };
}

async function fetchPage(
  start: URL,
  {
    maxRedirects = MAX_REDIRECTS,
    maxChars = MAX_CHARS,
    userAgent = USER_AGENT,
    readability = true,
    ssrfPolicy,
  }: WebFetchConfig,
  signal: AbortSignal,
): Promise<ToolResult> {
  const fault = proxyFault();
  if (fault) throw new Error(fault);
  const { EnvHttpProxyAgent, fetch } = await import('./client');
  const isPublic = publicAddresses({ allowBenchmarkRange: ssrfPolicy?.allowRfc2544BenchmarkRange });
  // Node doesn't call `lookup` for a host that is already an IP address, so `refuseWrittenHost`
  // has to check those in the loop below.
  const dispatcher = new EnvHttpProxyAgent({ connect: { lookup: guardedLookup(isPublic) } });
  try {
    let url = start;
    // With a limit of 5, up to six requests are sent: the answer to the sixth (`redirects` is 5)
    // may be a page, but not another redirect.
    for (let redirects = 0; ; redirects++) {
      refuseWrittenHost(url, isPublic);
      const headers = { 'user-agent': userAgent, accept: 'text/html,text/*;q=0.9,*/*;q=0.5' };
      const response = await fetch(url, { dispatcher, signal, redirect: 'manual', headers });
      // A 3xx answer without a location, such as 304, counts as final and is reported as an error
      // page, because `ok` is false for it.
      const location = response.status >= 300 && response.status < 400 && response.headers.get('location');
      if (!location) {
        const type = response.headers.get('content-type') ?? '';
        if (!isText(type)) {
          return failure(
            `${url.href} is ${type || 'of no known type'}, not text. Download it with a command if you need it.`,
          );
        }
        const text = await readText(response.body, type);
        const page = await describe(text, type, url, readability);
        if (!response.ok) return failure(`${response.status} ${response.statusText}\n${page.slice(0, ERROR_CHARS)}`);
        const rest = page.length - maxChars;
        return textResult(rest > 0 ? `${page.slice(0, maxChars)}\n[${rest} more characters left out]` : page);
      }
      if (redirects === maxRedirects) return failure(`More than ${maxRedirects} redirects, the last to ${location}.`);
      url = new URL(location, url);
      if (!/^https?:$/.test(url.protocol)) return failure(`It leads to ${url.href}, which is no web page.`);
    }
  } finally {
    // `close` would wait for bodies that nobody reads to the end, such as that of a refused type;
    // `destroy` drops them.
    await dispatcher.destroy();
  }
}

const isText = (type: string) => !type || /^text\/|json|xml|javascript|yaml|x-sh/i.test(type);

/** Stops reading at the limit. */
async function readText(body: AsyncIterable<Uint8Array> | null, type: string): Promise<string> {
  const chunks: Uint8Array[] = [];
  let bytes = 0;
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    bytes += chunk.length;
    // The chunk that crosses the limit is kept, so the result can be slightly larger than
    // `MAX_BYTES`. Leaving the loop also cancels the stream.
    if (bytes > MAX_BYTES) break;
  }
  const content = Buffer.concat(chunks);
  const declared = /charset=["']?([\w-]+)/i;
  // The header wins over a declaration in the first 2,048 bytes. Latin-1 maps each byte to one
  // character, so the search works before the real charset is known.
  const charset = declared.exec(type)?.[1] ?? declared.exec(content.toString('latin1', 0, 2_048))?.[1] ?? 'utf-8';
  try {
    return new TextDecoder(charset).decode(content);
  } catch {
    // Reached when `TextDecoder` doesn't know the charset name; the bytes are then read as UTF-8.
    return content.toString();
  }
}

async function describe(text: string, type: string, url: URL, mainOnly: boolean): Promise<string> {
  if (!/html/i.test(type)) return text;
  const { pageText } = await import('./pageText');
  const page = pageText(text, url.href, { mainOnly });
  return `${page.title || url.host}\n${url.href}\n\n${page.text || '(The page has no text without its scripts.)'}`;
}

/** Returns the actual reason, which is nested inside "fetch failed". */
function deepestReason(error: unknown): string {
  const { message, cause } = error as Error;
  return cause instanceof Error ? deepestReason(cause) : message;
}
