import type { FastifyReply } from 'fastify';

/** An error in the form that clients of the Anthropic format read. */
export function sendError(reply: FastifyReply, status: number, type: string, message: string) {
  return reply.code(status).send({ type: 'error', error: { type, message } });
}
