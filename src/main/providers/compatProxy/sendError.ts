import type { FastifyReply } from 'fastify';

/** The form of errors in the Anthropic format. */
export const createAnthropicErrorBody = (type: string, message: string) => ({
  type: 'error',
  error: { type, message },
});

export function sendError(reply: FastifyReply, status: number, type: string, message: string) {
  return reply.code(status).send(createAnthropicErrorBody(type, message));
}
