/*
 * Puts questions to the user through the workbench and returns the answers as text. `run` sends a
 * single request by `callWorkbench` and waits; a refusal, a timeout and an empty answer all lead
 * to the same place, where a fixed instruction is returned instead of an answer. Which instruction
 * depends on whether the call named a command: without consent it must be left undone, while an
 * ordinary question is left to the agent's judgement.
 */
import { isRecord } from '@shared/json';
import { NO_ANSWER, RuntimeTool } from '@shared/runtime';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import { type Callback, callWorkbench } from './callback';

/** Longer than the 120 s after which the workbench gives up. */
const WAIT_MS = 130_000;
/** Separates the answers of a multiple choice question. */
const PICK_SEPARATOR = '|||';
/** Closing the dialog has the same result, so silence must never count as consent. */
const DECIDE_ALONE = `${NO_ANSWER}; decide sensibly and say what you assumed. Whatever would need the user's consent, leave undone.`;
/**
 * For calls that name a command. `DECIDE_ALONE` would invite the agent to go on with an
 * assumption, which is no substitute for consent.
 */
const NO_CONSENT = `${NO_ANSWER}, so there is no consent: leave it undone, in any other form too, and say so.`;

export function createAskUserQuestionTool(callback: Callback): Tool {
  return {
    name: RuntimeTool.AskUserQuestion,
    description:
      'Asks the user and waits for the answer. There are two reasons to ask: what you are about to do needs their ' +
      'consent, or you cannot find out something that changes the result. For consent to a command, give the command ' +
      'and ask one question with two answers. Of other questions put all into one call, the option you recommend ' +
      'first. A single question is answered by its options alone, so let them cover every case; several at once can ' +
      'also be answered freely.',
    parameters: {
      type: 'object',
      properties: {
        questions: {
          type: 'array',
          minItems: 1,
          items: {
            type: 'object',
            properties: {
              question: { type: 'string' },
              header: { type: 'string', description: 'One or two words' },
              options: {
                type: 'array',
                minItems: 1,
                items: {
                  type: 'object',
                  properties: { label: { type: 'string' }, description: { type: 'string' } },
                  required: ['label'],
                },
              },
              multiSelect: { type: 'boolean' },
            },
            required: ['question', 'options'],
          },
        },
        command: { type: 'string', description: 'What needs consent, exactly as it will run' },
      },
      required: ['questions'],
    },
    async run({ questions, command }: { questions: unknown[]; command?: string }, { sessionKey, stopped }) {
      // With several questions, the user would not see the command that they agree to.
      if (command && questions.length > 1) return failure('With a command, ask one question with two answers.');
      const body = { questions, command, sessionKey };
      // Only the timeout counts as silence. A stopped run aborts with another error name, and that
      // error, like a failed connection, is passed on to the caller.
      const answer = await callWorkbench(callback, 'x-ask-user-secret', body, WAIT_MS, stopped).catch(error => {
        if (error.name === 'TimeoutError') return undefined;
        throw error;
      });
      // Anything but "allow" with a record of answers becomes an empty list, including the
      // undefined left by a timeout.
      const answers = answer?.behavior === 'allow' && isRecord(answer.answers) ? Object.entries(answer.answers) : [];
      if (!answers.length) return textResult(command ? NO_CONSENT : DECIDE_ALONE);
      // One paragraph per question, with the picks joined: the answer "A|||B" to "Which?" becomes
      // "Which?", a line break and "A, B".
      return textResult(
        answers
          .map(([question, given]) => `${question}\n${String(given).split(PICK_SEPARATOR).join(', ')}`)
          .join('\n\n'),
      );
    },
  };
}
