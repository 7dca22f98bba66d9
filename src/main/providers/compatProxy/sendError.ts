import type { FastifyReply } from 'fastify';

/** Sends an error in the Anthropic format. */
export function sendError(reply: FastifyReply, status: number, type: string, message: string) {
  return reply.code(status).send({ type: 'error', error: { type, message } });
}
