import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { resultPage } from '../resultPage';

interface CallbackOptions {
  /** The address registered with the provider. */
  redirectUri: string;
  /** Proves that a callback belongs to this login. */
  state: string;
  /** The provider's name on the page that the user sees. */
  provider: string;
  /** The failure of a callback that lacks one of its two values. */
  missingMessage: string;
  /** Answers the requests that this provider's pages send besides, and returns whether it was one. */
  answerOther?(request: IncomingMessage, response: ServerResponse, isCallback: boolean): boolean;
  /** Ends the waiting. */
  signal: AbortSignal;
}

interface Outcome {
  code?: string;
  /** Shown in the browser. */
  message: string;
  failure?: string;
}

/**
 * Listens where the provider sends the browser after a login. Rejects if another program uses the port. The first
 * callback ends it, whatever it brings.
 */
export async function listenForCallback(options: CallbackOptions): Promise<{ code: Promise<string> }> {
  const { redirectUri, provider, answerOther, signal } = options;
  signal.throwIfAborted();
  const address = new URL(redirectUri);
  const server = createServer();
  const code = new Promise<string>((resolve, reject) => {
    const stop = () => {
      server.close();
      reject(signal.reason);
    };
    signal.addEventListener('abort', stop, { once: true });
    server.on('error', reject);
    server.on('request', (request, response) => {
      const [path, query] = (request.url ?? '').split('?', 2);
      const isCallback = path === address.pathname;
      if (answerOther?.(request, response, isCallback)) return;
      if (!isCallback) return answerText(response, 404, 'Not found');

      const { code, message, failure } = judge(new URLSearchParams(query), options);
      const isSuccess = code !== undefined;
      const heading = isSuccess ? 'Login successful' : 'Login failed';
      const title = `Kelvra Vorlo Code · ${provider} Login`;
      response
        .writeHead(isSuccess ? 200 : 400, { 'content-type': 'text/html; charset=utf-8', connection: 'close' })
        .end(resultPage({ language: 'en', title, heading, isSuccess, message }));
      signal.removeEventListener('abort', stop);
      server.close();
      if (isSuccess) resolve(code);
      else reject(new Error(failure));
    });
  });
  // The login may fail before it waits for the code.
  code.catch(() => {});
  server.listen(Number(address.port), '127.0.0.1');
  await Promise.race([once(server, 'listening'), code]);
  return { code };
}

function judge(query: URLSearchParams, { state, missingMessage }: CallbackOptions): Outcome {
  const textAt = (name: string) => query.get(name)?.trim();
  if (textAt('error')) {
    const message = textAt('error_description') || textAt('error')!;
    return { message, failure: `OAuth error: ${message}` };
  }
  const code = textAt('code');
  if (!code || !textAt('state')) {
    return { message: 'Missing code or state in callback', failure: missingMessage };
  }
  if (textAt('state') !== state) {
    return { message: 'State mismatch — possible CSRF, login aborted', failure: 'OAuth state mismatch' };
  }
  return { code, message: 'You can now close this tab and return to Kelvra Vorlo Code.' };
}

export function answerText(response: ServerResponse, status: number, text: string) {
  response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8' }).end(text);
}
