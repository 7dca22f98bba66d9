/*
 * Builds the tool that looks after commands which outlived the call that started them. It finds
 * them through `commands` by session key, so a call reaches only what its own session started.
 * Polling hands over to `report`, which moves the mark for output already given; killing reads
 * from that same mark and then forgets the command, so its id is not found again.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { RuntimeTool } from '@shared/runtime';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import type { Command } from './Command';
import type { Commands } from './Commands';
import { report } from './report';
import { MAX_WAIT_SECONDS, waitFor } from './waiting';

const POLL_SECONDS = 30;
/** Time for a command to end by itself before it is killed. */
const GRACE_MS = 2_000;
const LOOK_MS = 50;

interface ProcessInput {
  action: 'list' | 'poll' | 'kill';
  sessionId?: string;
  waitSeconds?: number;
}

export function createProcessTool(commands: Commands): Tool {
  return {
    name: RuntimeTool.Process,
    description:
      `Commands of exec that go on: list them, poll one for its new output (waits until it ends, ${POLL_SECONDS} s if ` +
      'waitSeconds is not given), or kill it.',
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: ['list', 'poll', 'kill'] },
        sessionId: { type: 'string' },
        waitSeconds: { type: 'number', minimum: 0, maximum: MAX_WAIT_SECONDS },
      },
      required: ['action'],
    },
    async run({ action, sessionId = '', waitSeconds = POLL_SECONDS }: ProcessInput, context) {
      const { sessionKey, stopped } = context;
      const all = commands.of(sessionKey);
      // Made before the action is looked at, since an unknown id is answered with the same list.
      const list = all.length ? await Promise.all(all.map(describe)) : ['No command is running.'];
      if (action === 'list') return textResult(list.join('\n'));

      const command = commands.find(sessionKey, sessionId);
      if (!command) return failure(`There is no command "${sessionId}".\n${list.join('\n')}`);
      if (action === 'poll') {
        // Background processes have no end to wait for, only output.
        if (command.running) await waitFor(command, waitSeconds, context);
        return report(commands, command);
      }
      command.kill('SIGTERM');
      // Gives at most 2,000 / 50 = 40 looks. Only the sleeps are counted, so slow looks lengthen
      // the grace time. A stop of the run cuts it short and goes straight to the kill.
      for (let waited = 0; waited < GRACE_MS && !stopped.aborted; waited += LOOK_MS) {
        // The end of the command itself is not enough: what it started may still be busy shutting
        // down.
        if (!command.running && !(await command.leftSomething())) break;
        await sleep(LOOK_MS);
      }
      command.kill();
      await command.ended;
      // Gives only what no report has shown yet, and must be read before the command is forgotten.
      const rest = command.output.text(command.reported).trimEnd();
      commands.forget(command);
      return textResult([rest, `[${sessionId} was killed]`].filter(Boolean).join('\n'));
    },
  };
}

async function describe(command: Command): Promise<string> {
  const { id, text, running, exitCode } = command;
  // Looked up only once the command itself has ended, since a running one is described as running
  // anyway.
  const background = !running && (await command.leftSomething());
  const state = running ? 'running' : background ? 'in the background' : `ended with exit code ${exitCode}`;
  return `${id} ${state}: ${firstLine(text)}`;
}

const firstLine = (text: string) => text.split('\n', 1)[0]!.slice(0, 200);
