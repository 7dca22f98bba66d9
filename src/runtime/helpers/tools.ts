/*
 * Gives an agent four tools with which it starts helpers, waits for them, talks to them and reads
 * their reports. The tools keep no state: they work on the `Helpers` of the calling run, which the
 * context brings along. Keys that come from the model are checked against that run's helpers
 * before use. What a result announces, such as starting a helper or marking its report as
 * received, is left to `afterwards`, so it happens after `run` has made its result.
 */
import { RuntimeTool, type SpawnAnswer } from '@shared/runtime';
import { failure, textResult } from '../tools/results';
import type { Tool, ToolContext, ToolResult } from '../tools/types';
import type { Helpers } from './Helpers';
import { progressLine, REPORT_CHARS, reportOf, stateInWords } from './words';

/** An agent that can work as a helper. */
export interface HelpingAgent {
  /**
   * Compared exactly with the `agentId` that the model gives, after that has been trimmed.
   */
  id: string;
  /** Name and description. */
  about: string;
}

const LABEL_CHARS = 60;
const text = { type: 'string' };

/** With `agents`, the agent selects one of them. Otherwise its helpers are copies of itself. */
export function createHelperTools(agents: readonly HelpingAgent[]): Tool[] {
  // Only the spawn tool depends on the agents, so the others are shared constants.
  return [spawnTool(agents), yieldTool, resumeTool, readTool];
}

interface SpawnInput {
  task: string;
  label?: string;
  /**
   * Counts only if there are agents to choose from; otherwise it is ignored.
   */
  agentId?: string;
}

function spawnTool(agents: readonly HelpingAgent[]): Tool {
  const choice = agents.length > 0;
  const agentId = {
    type: 'string',
    description: ['Who is to do it:', ...agents.map(({ id, about }) => `- ${id}: ${about}`)].join('\n'),
  };
  return {
    name: RuntimeTool.SessionsSpawn,
    description:
      'Gives a part of the work to a helper, an agent that works beside you and reports when it is done. Use it for ' +
      'large parts that do not need each other: each costs as much as a task of its own. A helper knows nothing of this ' +
      'conversation, so its task must say everything: aim, paths, limits, and what you want to know. Its report reaches ' +
      'you by itself.',
    parameters: {
      type: 'object',
      properties: {
        task: text,
        label: { type: 'string', description: 'A few words for the user' },
        ...(choice && { agentId }),
      },
      required: choice ? ['task', 'agentId'] : ['task'],
    },
    // Creates the helper's session at once, because the answer must contain its key, but doesn't
    // start the work yet.
    async run({ task, label, agentId }: SpawnInput, { helpers, agentId: ownId, cwd, stopped }: ToolContext) {
      // A missing or blank id means the agent itself.
      const id = (choice && agentId?.trim()) || ownId;
      // The first reason that applies is the one given. The agent's own id needs no entry in
      // `agents`, which is empty when there is no choice.
      const error =
        (!task.trim() && 'The task is empty.') ||
        (id !== ownId && !agents.some(agent => agent.id === id) && `There is no agent "${id}" that may help you.`) ||
        (stopped.aborted && 'The run was stopped.');
      if (error) return answer({ status: 'refused', error });
      // Without a label, the first line of the task serves: "Compare A\nand then B" is shown as
      // "Compare A". The task is known not to be blank here.
      const shown = (label?.trim() || task.trim().split('\n', 1)[0]!).slice(0, LABEL_CHARS);
      const childSessionKey = helpers.create(id, shown);
      return {
        ...answer({ status: 'accepted', childSessionKey, label: shown }),
        // `begin` checks again whether the run was stopped, as that can happen after the check
        // above.
        afterwards: () => helpers.begin(childSessionKey, task, cwd),
      };
    },
  };
}

const answer = (given: SpawnAnswer): ToolResult => ({
  ...textResult(JSON.stringify(given)),
  ...(given.status === 'refused' && { isError: true }),
});

/**
 * Returns a refusal for the first unknown key, or undefined if all are known. The refusal lists
 * the real helpers, so that the model can correct itself.
 */
function strangers(helpers: Helpers, keys: readonly string[]): ToolResult | undefined {
  const stranger = keys.find(key => !helpers.keys.includes(key));
  return stranger === undefined ? undefined : failure(`"${stranger}" is no helper of yours.\n${list(helpers)}`);
}

const list = (helpers: Helpers) =>
  helpers.keys.map(key => stateInWords(helpers.stateOf(key))).join('\n') || 'You have no helpers.';

const yieldTool: Tool = {
  name: RuntimeTool.SessionsYield,
  description:
    'Waits until your helpers have ended, all or those named, and gives their reports. Do your own part of the work first.',
  parameters: { type: 'object', properties: { sessionKeys: { type: 'array', items: text } } },
  // Sorts the helpers only after the wait, because the wait can also end early, when the user adds
  // something or the run is stopped.
  async run({ sessionKeys }: { sessionKeys?: string[] }, { helpers, update }) {
    const refusal = strangers(helpers, sessionKeys ?? []);
    if (refusal) return refusal;
    // Without names, helpers whose reports were already received are left out. If none remain, the
    // wait returns at once and the answer is the plain list.
    const meant = sessionKeys?.length ? sessionKeys : [...new Set([...helpers.atWork, ...helpers.unheard])];
    await helpers.wait(meant, () => update(meant.map(key => progressLine(helpers.stateOf(key))).join('\n')));

    // Say A has just ended, B was heard earlier and C is still busy when the user interrupts. The
    // result then has A's report, a note that B's is known, and C's state, in this order.
    const atWork = meant.filter(key => helpers.atWork.includes(key));
    const ended = meant.filter(key => !atWork.includes(key));
    const news = ended.filter(key => helpers.stateOf(key).unheard);
    const known = ended.filter(key => !news.includes(key)).map(key => helpers.stateOf(key));
    const parts = [
      ...news.map(key => reportOf(helpers, key)),
      ...known.map(state => `[Helper ${stateInWords(state)}. You have its report already.]`),
      ...atWork.map(key => `[Helper ${stateInWords(helpers.stateOf(key))}.]`),
    ];
    return {
      ...textResult(parts.join('\n\n') || list(helpers)),
      // Marks just the reports contained in this result. A helper still at work remains to be
      // heard later.
      afterwards: () => helpers.heard(news),
    };
  },
};

const resumeTool: Tool = {
  name: RuntimeTool.SessionsResume,
  description:
    'Says something to a helper at work, or gives one that has ended more to do; it still knows what it has done.',
  parameters: {
    type: 'object',
    properties: { sessionKey: text, message: text },
    required: ['sessionKey', 'message'],
  },
  async run({ sessionKey, message }: { sessionKey: string; message: string }, { helpers, cwd }) {
    const refusal = strangers(helpers, [sessionKey]);
    if (refusal) return refusal;
    if (!message.trim()) return failure('The message is empty.');
    // `begin` does nothing for a helper whose session is gone, so the model has to be told here.
    if (helpers.stateOf(sessionKey).state === 'deleted') {
      return failure('The user has deleted this helper or its agent: it cannot go on.');
    }
    // A helper that waits for its turn counts as at work too; `begin` then adds the message to its
    // task.
    const atWork = helpers.atWork.includes(sessionKey);
    const words = atWork ? 'It hears that with its next step.' : 'It is at work again.';
    // The helper may have ended in the meantime.
    const missed = !atWork && helpers.unheard.includes(sessionKey) && reportOf(helpers, sessionKey);
    // A missed report has to go out now: after the new message, `answerOf` finds only what the
    // helper says in reply to it.
    return {
      ...textResult(missed ? `${missed}\n${words}` : words),
      afterwards: () => helpers.begin(sessionKey, message, cwd),
    };
  },
};

const readTool: Tool = {
  name: RuntimeTool.SessionsRead,
  description: 'Lists your helpers with their state, or gives the whole report of one.',
  parameters: {
    type: 'object',
    properties: {
      sessionKey: text,
      offset: { type: 'integer', minimum: 0, description: 'First character, for the rest of a long report' },
    },
  },
  // Gives one slice of the helper's latest answer, and with it the offset for the next.
  async run({ sessionKey, offset = 0 }: { sessionKey?: string; offset?: number }, { helpers }) {
    if (!sessionKey) return textResult(list(helpers));
    const refusal = strangers(helpers, [sessionKey]);
    if (refusal) return refusal;
    const report = helpers.answerOf(sessionKey);
    // If `REPORT_CHARS` were 1000, reading 2500 characters from offset 1000 would end at 2000 and
    // announce 500 more at offset 2000.
    const end = offset + REPORT_CHARS;
    const more = report.length > end ? `\n[${report.length - end} characters more; offset ${end}]` : '';
    // Empty if the helper has not answered yet, its session was deleted or the offset lies past
    // the end.
    const part = report.slice(offset, end) || 'Nothing is said there.';
    // Holds the key only if the helper has ended and is unheard. Looking at one still at work
    // therefore doesn't use up its final report.
    const read = helpers.unheard.filter(key => key === sessionKey);
    return {
      ...textResult(`[Helper ${stateInWords(helpers.stateOf(sessionKey))}]\n${part}${more}`),
      afterwards: () => helpers.heard(read),
    };
  },
};
