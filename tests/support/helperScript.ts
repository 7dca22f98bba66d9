import type { ScriptedRequest, Turn } from './scriptedModel';

export const textsOf = ({ body }: ScriptedRequest): string[] =>
  body.messages.map(({ content }: any) => String(content ?? ''));

/** Returns whether a helper sent the request, not the user's agent. */
export const isHelper = (request: ScriptedRequest) => textsOf(request)[0]!.includes('You work as a helper');

export const spawn = (task: string, more = {}) => ({ tool: 'sessions_spawn', input: { task, label: task, ...more } });

/** Returns turns for an agent with helpers. Helpers send requests in any order, so each gets the answer to its task. */
export function helperScript(
  agent: Turn[],
  helper: (task: string, request: ScriptedRequest) => Turn | Promise<Turn>,
  requests = 60,
): Turn[] {
  const own = [...agent];
  return Array.from({ length: requests }, () => (request: ScriptedRequest) => {
    if (!isHelper(request)) return own.shift() ?? 'Nothing left to say.';
    const told: string = request.body.messages.findLast(({ role }: any) => role === 'user').content;
    // The first task follows the system instructions.
    return helper(told.split('\n\n').at(-1)!, request);
  });
}
