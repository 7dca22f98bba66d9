/*
 * Asks the model one question beside a session's ongoing work. answerAside wraps `ask` so that
 * success and failure both end as a single `chat.side_result` event, while `ask` builds the
 * request from the session's scene and a copy of its conversation.
 */
import { errorText } from '@shared/errorText';

import { AnswerSoFar, callModel } from '../models/call';
import { toPrompt } from '../models/prompt';
import { withRetries } from '../models/retries';
import type { Services } from '../services';
import { failedResult, openCalls, userMessage } from '../sessions/message';
import { conversationOf, requestTokens } from './context/conversation';
import { textTokens } from './context/tokens';
import type { Run } from './Run';
import { setScene } from './scene';

/** Answers a question about the session without running tools or changing anything. */
export async function answerAside(run: Run, question: string, services: Services): Promise<void> {
  const { id: runId, sessionKey, agentId, stopped } = run;
  run.begun.settle();
  const say = (text: string, isError?: true) => {
    // A stopped run raises nothing, not even the error that the stop itself may cause.
    if (stopped.aborted) return;
    const result = { kind: 'btw' as const, runId, sessionKey, agentId, question, text, ts: Date.now() };
    services.raise('chat.side_result', { ...result, ...(isError && { isError }) });
  };
  try {
    say(await ask(run, question, services));
  } catch (error) {
    say(errorText(error), true);
  }
}

async function ask({ sessionKey, request, stopped }: Run, question: string, services: Services): Promise<string> {
  const scene = await setScene(services, services.config.current, sessionKey, { cwd: request.cwd });
  const { model, system, tools, level, transcript } = scene;
  const conversation = conversationOf(transcript);
  // Calls still running get a failed result in this copy only, since APIs such as Anthropic's
  // reject a tool call without a result.
  const messages = [
    ...conversation,
    ...openCalls(conversation).map(call => failedResult(call, 'Still running.')),
    userMessage(
      `A question aside, while the work goes on. Answer it briefly from what you know; use no tools.\n\n${question}`,
    ),
  ];
  const prompt = await toPrompt(system, messages, model);
  // A window of 100,000 with 60,000 for the scene and 50 for the question leaves 39,950.
  const room = model.contextWindow - requestTokens(scene) - textTokens(question);
  return withRetries(stopped, async () => {
    // Created anew for each try, so text from a failed one cannot leak into the next.
    const answer = new AnswerSoFar(() => {});
    await callModel({ model, prompt, tools, level, withoutCalls: true, room, stopped }, answer);
    const text = answer.text.trim();
    // Thrown inside the callback, so withRetries sees an empty answer as a failure.
    if (!text) throw new Error('The model gave an empty answer.');
    return text;
  });
}
