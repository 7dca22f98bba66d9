/*
 * Defines the HTTP and WebSocket routes of the web console. A browser first trades its token for a
 * session cookie, and the other API routes then require that cookie along with an acceptable
 * origin. Calls are checked for their form and passed to `invokeRpc`, uploads go to `storeUpload`,
 * and event sockets are handed to the shared `EventSockets`. Failures become JSON answers with a
 * matching status.
 */
import { WEB_CONSOLE_CAPABILITIES, WebConsoleRpcErrorCode } from '@shared/app/webConsole';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { t } from '../texts';
import type { EventSockets } from './eventSockets';
import type { Pairing } from './pairing';
import { METHOD_NOT_FOUND } from './registry';
import type { WebConsoleOptions } from './server';
import { storeUpload, UploadTooLarge } from './upload';

interface Console extends WebConsoleOptions {
  pairing: Pairing;
  sockets: EventSockets;
  getOrigin(): string;
}

export function addRoutes(server: FastifyInstance, options: Console): void {
  const { pairing, sockets } = options;
  // A missing Origin header is accepted, because browsers leave it out of ordinary GET requests to
  // their own page. The origin is asked for at every request, not stored when the routes are
  // added.
  const hasValidOrigin = ({ headers }: FastifyRequest) => [undefined, options.getOrigin()].includes(headers.origin);
  const isPaired = ({ headers }: FastifyRequest) => pairing.isPaired(headers.cookie);

  // Checked before a body is read.
  const checkOrigin = async (request: FastifyRequest, reply: FastifyReply) => {
    if (!hasValidOrigin(request)) return reply.code(403).send({ error: 'Origin rejected' });
  };
  const checkPairing = async (request: FastifyRequest, reply: FastifyReply) => {
    if (!isPaired(request)) return reply.code(401).send({ error: 'Pairing required' });
  };
  // The order matters: a foreign origin gets 403 whether or not its cookie is valid. A hook that
  // sends a reply ends the request, so the route's handler does not run.
  const authorized = { onRequest: [checkOrigin, checkPairing] };

  // Checks the origin alone, since a browser that is pairing has no session yet. A wrong origin is
  // refused before `redeem`, which would use up the token.
  server.post('/api/pair', { onRequest: checkOrigin }, async ({ body }, reply) => {
    const token = isRecord(body) ? body.token : undefined;
    if (typeof token !== 'string') return reply.code(400).send({ error: 'Missing pairing token' });
    const cookie = pairing.redeem(token);
    if (!cookie) return reply.code(401).send({ error: 'Pairing token is invalid or expired' });
    return reply.header('Set-Cookie', cookie).send({ success: true });
  });
  server.get('/api/capabilities', authorized, async () => WEB_CONSOLE_CAPABILITIES);
  server.get('/api/workspaces', authorized, async () => ({ roots: options.getWorkspaceRoots() }));
  server.post('/api/workspaces/upload', authorized, (request, reply) => answerUpload(request, reply, options));
  // A body that can't be parsed fails before the handler runs, so this route needs its own error
  // handler to answer in the form of a call.
  server.post('/api/rpc', { ...authorized, errorHandler: refuseBadBody }, (request, reply) =>
    answerCall(request, reply, options),
  );
  server.route({
    method: 'GET',
    url: '/api/events',
    // A plain GET without a WebSocket upgrade gets the same answer as an unknown route.
    handler: (_request, reply) => reply.callNotFound(),
    // The checks run after the handshake here, so a refused page receives close code 1008. It is
    // never added to the sockets and gets no events.
    wsHandler(socket, request) {
      if (hasValidOrigin(request) && isPaired(request)) sockets.add(socket);
      else socket.close(1008, 'unauthorized');
    },
  });
}

async function answerCall({ body }: FastifyRequest, reply: FastifyReply, { invokeRpc }: Console) {
  const call = readCall(body);
  if (!call) return refuseCall(reply);
  const { id, method, params } = call;
  try {
    return { id, ok: true, result: await invokeRpc(method, params) };
  } catch (error) {
    const message = errorText(error);
    // The registry marks unknown methods by the start of the message. These get a translated text
    // and no log entry, while other errors are logged and keep their own message.
    if (message.startsWith(METHOD_NOT_FOUND)) {
      return failCall(reply, 404, id, WebConsoleRpcErrorCode.MethodNotFound, t('callNotOffered'));
    }
    console.error(`[WebConsole] RPC ${method} 执行失败：${message}`);
    return failCall(reply, 500, id, WebConsoleRpcErrorCode.Internal, message);
  }
}

function readCall(body: unknown): { id: string; method: string; params: unknown[] } | undefined {
  if (!isRecord(body)) return undefined;
  const { id, method, params } = body;
  return isName(id) && isName(method) && Array.isArray(params) ? { id, method, params } : undefined;
}

/**
 * Empty strings and those above 128 characters are refused, for ids as well as method names.
 */
const isName = (value: unknown): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= 128;

/** The body was no JSON, or too large. */
function refuseBadBody(error: FastifyError, _request: FastifyRequest, reply: FastifyReply) {
  // Status 413 stays as it is, so that the browser can tell a body that is too large from a
  // malformed one, which gets 400.
  return error.statusCode === 413 ? reply.send(error) : refuseCall(reply);
}

/**
 * The id is empty because a malformed call may have none that can be read.
 */
const refuseCall = (reply: FastifyReply) =>
  failCall(reply, 400, '', WebConsoleRpcErrorCode.BadRequest, t('callMalformed'));

function failCall(reply: FastifyReply, status: number, id: string, code: string, message: string) {
  return reply.code(status).send({ id, ok: false, error: { code, message } });
}

async function answerUpload(request: FastifyRequest, reply: FastifyReply, { uploadsRoot }: Console) {
  try {
    const upload = request.isMultipart() ? await request.file() : undefined;
    if (!upload) return reply.code(400).send({ error: 'Missing upload file' });
    // Without `await`, a failed upload would reject outside this `try`, and the rest of the body
    // would not be drained.
    return await storeUpload(upload, uploadsRoot);
  } catch (error) {
    const message = errorText(error);
    console.warn(`[WebConsole] 工作区上传失败：${message}`);
    // Browsers read no answer before they have sent everything.
    request.raw.unpipe().resume();
    return reply.code(error instanceof UploadTooLarge ? 413 : 400).send({ error: message });
  }
}
