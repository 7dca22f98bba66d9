/*
 * Passes the arguments of a second launch to the program that already runs, over HTTP on the local
 * port. `handOver` first sends a GET with a random challenge, and the receiver returns a proof
 * made with the shared secret, plus a challenge of its own. The launch then follows in a POST,
 * whose proof covers the receiver's challenge and the body. `ask` reports a timeout as "silent"
 * and other connection errors as undefined, from which `handOver` derives its outcome.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { type IncomingMessage, request, type ServerResponse } from 'node:http';

/** A second launch sends its arguments to the running program. Both prove that they know the secret. */
export interface Launch {
  argv: string[];
  cwd: string;
}

export const HAND_OVER_PATH = '/launch';

// Wait this long, because a busy program still uses the database: a second one must not start beside it.
const ANSWER_MS = 15_000;
const MAX_LAUNCH_BYTES = 1 << 20;

/**
 * The texts start with "holder" or "launch", so a proof from a greeting can't be used to send a
 * launch.
 */
const prove = (secret: string, text: string) => createHmac('sha256', secret).update(text).digest('hex');

function matches(proof: unknown, expected: string): boolean {
  if (typeof proof !== 'string' || proof.length !== expected.length) return false;
  return timingSafeEqual(Buffer.from(proof), Buffer.from(expected));
}

/** Receives launches, in the running program. */
export function createLaunchReceiver(secret: string, received: (launch: Launch) => void) {
  const challenges = new Set<string>();

  return async (incoming: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (incoming.method === 'GET') {
      const challenge = randomBytes(16).toString('hex');
      challenges.add(challenge);
      // An unused challenge is forgotten after 15 seconds. `unref` keeps the timer from holding up
      // the end of the program.
      setTimeout(() => challenges.delete(challenge), ANSWER_MS).unref();
      const proof = prove(secret, `holder ${incoming.headers['x-challenge']}`);
      response.end(JSON.stringify({ proof, challenge }));
      return;
    }
    const challenge = String(incoming.headers['x-challenge']);
    const body = await readBody(incoming);
    // `delete` tells whether the challenge was there and uses it up in the same step, so sending
    // the same message again gets a 403.
    const known = challenges.delete(challenge);
    if (!known || !matches(incoming.headers['x-proof'], prove(secret, `launch ${challenge} ${body}`))) {
      response.writeHead(403).end();
      return;
    }
    // The answer goes out before the launch is handled, so the other process needn't wait for
    // whatever `received` does.
    response.writeHead(204).end();
    received(JSON.parse(body));
  };
}

/**
 * Sends the launch to whoever has the port. Only our program takes it. "ending" means that nobody answered at the port, or
 * that the connection broke off.
 */
export async function handOver(
  port: number,
  host: string,
  secret: string,
  launch: Launch,
  patience = ANSWER_MS,
): Promise<'taken' | 'ending' | 'stranger' | 'silent'> {
  const challenge = randomBytes(16).toString('hex');
  const greeting = await ask(port, host, patience, 'GET', { 'x-challenge': challenge });
  if (greeting === 'silent') return 'silent';
  if (!greeting) return 'ending';
  const holder = parseGreeting(greeting.body);
  // Whoever fails here has not been sent the arguments or the working directory.
  if (!holder || !matches(holder.proof, prove(secret, `holder ${challenge}`))) return 'stranger';

  const body = JSON.stringify(launch);
  const proof = prove(secret, `launch ${holder.challenge} ${body}`);
  // The patience counts for each request anew, so with the default both together can take up to 30
  // seconds.
  const answer = await ask(port, host, patience, 'POST', { 'x-challenge': holder.challenge, 'x-proof': proof }, body);
  if (answer === 'silent') return 'silent';
  if (!answer) return 'ending';
  if (answer.status !== 204) throw new Error('The running program did not take over this start. Try again.');
  return 'taken';
}

function parseGreeting(text: string | undefined): { proof: string; challenge: string } | undefined {
  try {
    // An empty text or `null` throws here and ends up as undefined. The proof stays unchecked,
    // because `matches` accepts any value.
    const { proof, challenge } = JSON.parse(text ?? '');
    return typeof challenge === 'string' ? { proof, challenge } : undefined;
  } catch {
    return undefined;
  }
}

function ask(
  port: number,
  host: string,
  patience: number,
  method: string,
  headers: Record<string, string>,
  body?: string,
): Promise<{ status?: number; body: string } | 'silent' | undefined> {
  const signal = AbortSignal.timeout(patience);
  return new Promise(resolve => {
    // Node can't resolve subdomains of "localhost".
    const outgoing = request(
      {
        host: '127.0.0.1',
        port,
        method,
        path: HAND_OVER_PATH,
        headers: { ...headers, host },
        agent: false,
        signal,
      },
      async incoming => {
        const text = await readBody(incoming).catch(() => '');
        resolve({ status: incoming.statusCode, body: text });
      },
    );
    // Running out of patience also arrives as an error. Only the signal tells it from a refused or
    // broken connection.
    outgoing.on('error', () => resolve(signal.aborted ? 'silent' : undefined));
    outgoing.end(body);
  });
}

async function readBody(incoming: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of incoming) {
    size += chunk.length;
    if (size > MAX_LAUNCH_BYTES) throw new Error('The message of another start is too long.');
    chunks.push(chunk);
  }
  // Decoded in one piece, because a character of several bytes can be split between two chunks.
  return Buffer.concat(chunks).toString('utf8');
}
