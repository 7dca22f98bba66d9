import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';

export interface SubjectContext {
  /** Sends the request to the scripted model, whatever the address of the model is. */
  answerByModel(request: FastifyRequest, reply: FastifyReply): Promise<unknown>;
}

/** One remote service, or a few that belong together. */
export interface Subject<Control = unknown> {
  /** The names that the program knows the service by. */
  hosts: string[];
  /** Adds the service's addresses. Called once for each host. */
  register(app: FastifyInstance, host: string): void;
  /** What a test sees and changes of the service. */
  control: Control;
}
