import type { ScriptedRequest, Turn } from './scriptedModel';

export const textsOf = ({ body }: ScriptedRequest): string[] =>
  body.messages.map(({ content }: any) => String(content ?? ''));

/** Whether a request comes from a helper, not from the agent that the user has asked. */
export const isHelper = (request: ScriptedRequest) => textsOf(request)[0]!.includes('You work as a helper');

export const spawn = (task: string, more = {}) => ({ tool: 'sessions_spawn', input: { task, label: task, ...more } });

/** Turns for an agent with helpers. They ask side by side, so each helper is answered by what it was told last. */
export function helperScript(
  agent: Turn[],
  helper: (task: string, request: ScriptedRequest) => Turn | Promise<Turn>,
  requests = 60,
): Turn[] {
  const own = [...agent];
  return Array.from({ length: requests }, () => (request: ScriptedRequest) => {
    if (!isHelper(request)) return own.shift() ?? 'Nothing left to say.';
    const told: string = request.body.messages.findLast(({ role }: any) => role === 'user').content;
    // The instructions that come with a first task stand before it.
    return helper(told.split('\n\n').at(-1)!, request);
  });
}
