import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { AnswerScan, extractQuotaErrorFromProxyErrorPayload, type RecentQuotaError } from './answerScan';

/** The HTTP client has already decoded the body, and the connection to the runtime is another one. */
const OWN_HEADERS = ['content-encoding', 'content-length', 'transfer-encoding', 'connection'];

/**
 * Passes an answer to the runtime. If a streamed answer breaks off, cuts the connection, so that it doesn't look
 * complete.
 */
export async function passAnswer(answer: Response, response: ServerResponse, recent: RecentQuotaError) {
  const headers = Object.fromEntries([...answer.headers].filter(([name]) => !OWN_HEADERS.includes(name)));
  const isStream = answer.body !== null && headers['content-type']?.includes('text/event-stream');
  if (!isStream) {
    const bytes = Buffer.from(await answer.arrayBuffer());
    const error = extractQuotaErrorFromProxyErrorPayload(bytes.toString());
    if (error) recent.remember(error);
    response.writeHead(answer.status, headers).end(bytes);
    return;
  }

  const startedAt = Date.now();
  const scan = new AnswerScan(error => recent.remember(error));
  let closedAt: number | undefined;
  response.once('close', () => {
    closedAt = Date.now();
  });
  const describe = (outcome: string) =>
    `[OpenClawTokenProxy] upstream SSE outcome=${outcome} terminal=${scan.terminalKind ?? 'none'} events=${scan.eventCount} durationMs=${Date.now() - startedAt} downstreamClosedAfterMs=${closedAt === undefined ? 'none' : closedAt - startedAt}`;

  response.writeHead(answer.status, headers);
  response.flushHeaders();
  try {
    for await (const chunk of answer.body!) {
      // Before the runtime can act on an error, it has to be known here.
      scan.feed(chunk);
      if (closedAt === undefined && !response.write(chunk)) await drained(response);
    }
    scan.end();
  } catch (error) {
    scan.end();
    console.error(describe(closedAt ? 'transport_error_after_downstream_close' : 'transport_error'), error);
    response.destroy();
    return;
  }
  if (closedAt !== undefined) {
    if (scan.terminalKind === 'error') console.error(describe('late_error_after_downstream_close'));
    else if (scan.terminalKind) console.warn(describe('late_completion_after_downstream_close'));
    else console.error(describe('incomplete_end_after_downstream_close'));
  } else if (scan.terminalKind) {
    response.end();
  } else {
    console.error(describe('unexpected_eof'));
    response.destroy();
  }
}

/** Also resolves when the runtime has gone: then nothing is left to wait for. */
async function drained(response: ServerResponse) {
  const settled = new AbortController();
  const { signal } = settled;
  await Promise.race([once(response, 'drain', { signal }), once(response, 'close', { signal })]).finally(() =>
    settled.abort(),
  );
}
