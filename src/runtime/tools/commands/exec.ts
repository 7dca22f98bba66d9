/*
 * Builds the tool that starts a shell command for the agent and waits a limited time for it. A
 * call passes the sandbox mode, the directory check, the approval and, in a read-only run, the git
 * check, in that order, and each can end it with a failure before anything has started. The answer
 * comes from `report`, so a command that outlives the wait keeps its id for later calls of the
 * process tool.
 */
import { stat } from 'node:fs/promises';
import { RuntimeTool } from '@shared/runtime';
import type { Approvals } from '../../approvals';
import { resolvePath } from '../files/paths';
import { failure } from '../results';
import type { Tool } from '../types';
import type { Commands } from './Commands';
import { report } from './report';
import { commandShell } from './shell';
import { tameGit } from './tameGit';
import { MAX_WAIT_SECONDS, waitFor } from './waiting';

const WAIT_SECONDS = 120;
const BACKGROUND_WAIT_SECONDS = 1;

interface ExecInput {
  command: string;
  cwd?: string;
  waitSeconds?: number;
  background?: boolean;
}

export interface ExecPolicy {
  approvals: Approvals;
  /** Returns the session's current policy. */
  execSecurity(): string | undefined;
  /** Any value but "off" requires a sandbox, which does not exist here. */
  sandboxMode?: string;
}

export function createExecTool(commands: Commands, policy: ExecPolicy): Tool {
  return {
    name: RuntimeTool.Exec,
    description:
      `Runs a ${commandShell().name} command, each afresh in the working directory, without terminal or input. ` +
      `After waitSeconds (${WAIT_SECONDS} if not given) a command that still runs goes on, and you get its sessionId ` +
      'for process. Start servers and watchers with background. Ask first where a command could do harm or sends ' +
      'something off this machine, unless the user asked for exactly that.',
    parameters: {
      type: 'object',
      properties: {
        command: { type: 'string' },
        cwd: { type: 'string', description: 'Directory to run in, if not the working directory' },
        waitSeconds: { type: 'number', minimum: 0, maximum: MAX_WAIT_SECONDS },
        background: { type: 'boolean' },
      },
      required: ['command'],
    },
    async run({ command: text, cwd: given = '.', waitSeconds, background }: ExecInput, context) {
      if ((policy.sandboxMode ?? 'off') !== 'off') {
        return failure(`Commands are off: the sandbox mode is "${policy.sandboxMode}", and no sandbox exists here.`);
      }
      const { sessionKey, taskKey, agentId, stopped } = context;
      const cwd = resolvePath(given, context.cwd);
      // A failed `stat` becomes undefined, so a missing path gets the same answer as a path that
      // is a file.
      if (!(await stat(cwd).catch(() => undefined))?.isDirectory()) return failure(`${cwd} is not a directory.`);

      const execSecurity = policy.execSecurity();
      const verdict = await policy.approvals.judge(
        { sessionKey: taskKey, agentId, command: text, cwd, execSecurity },
        stopped,
      );
      // The run can be stopped while the verdict is awaited, so this comes before the verdict is
      // used: whatever it says, nothing starts after a stop.
      if (stopped.aborted) return failure('Stopped before it began.');
      if (verdict === 'forbidden') return failure('Commands are not allowed for this agent.');
      if (verdict === 'denied') return failure('The user did not allow this command. Do not try it in another form.');

      // Outside a read-only run `git` is empty, so `start` gets undefined as the environment.
      const git = context.readOnly ? await tameGit(text, cwd) : {};
      if (git.refusal) return failure(git.refusal);
      const command = commands.start(sessionKey, text, cwd, git.env);
      // A given `waitSeconds` wins over `background`, and 0 counts as given: background alone
      // waits 1 s, background with 20 waits 20 s.
      await waitFor(command, waitSeconds ?? (background ? BACKGROUND_WAIT_SECONDS : WAIT_SECONDS), context);
      // The wait also ends on a stop, with the command perhaps still running. It is killed and its
      // end awaited first, so that the report describes a command that has ended.
      if (stopped.aborted && command.running) {
        command.kill();
        await command.ended;
      }
      return report(commands, command, stopped.aborted);
    },
  };
}
