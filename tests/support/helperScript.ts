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
): Turn[] {
  const own = [...agent];
  return Array.from({ length: 60 }, () => (request: ScriptedRequest) => {
    if (!isHelper(request)) return own.shift() ?? 'Nothing left to say.';
    const told = request.body.messages.findLast(({ role }: any) => role === 'user').content;
    return helper(told, request);
  });
}
