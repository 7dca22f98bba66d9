import { FailoverReason, type ImageBlock } from '@shared/runtime';
import { AnswerSoFar, callModel, StopReason } from '../models/call';
import { emptyStream, ModelFailure } from '../models/failure';
import { isRefused, markRefused, toPrompt } from '../models/prompt';
import { withRetries } from '../models/retries';
import type { StoredAssistantMessage, StoredMessage } from '../sessions/message';
import { conversationOf, requestTokens } from './context/conversation';
import type { RunScene } from './scene';
import { tidyCalls } from './tidyCalls';

export interface Answer {
  message: StoredAssistantMessage;
  /** Tool inputs that are not a JSON object, by call id. */
  brokenInputs: ReadonlyMap<string, string>;
}

/** Asks the model for one answer. Retries where possible. If that fails, the part that has arrived is kept. */
export async function askModel(scene: RunScene): Promise<Answer> {
  const { run, events, transcript } = scene;
  const listen = () => new AnswerSoFar((stream, text) => events.snapshot(stream, text));
  let answer = listen();
  let broken: AnswerSoFar | undefined;
  const attempt = () => {
    if (answer.text) broken = answer;
    answer = listen();
    return callWithoutRefusedImages(scene, answer);
  };
  try {
    await withRetries(run.stopped, attempt);
    if (answer.isEmpty) await withRetries(run.stopped, attempt);
    // An empty answer is fine after tool calls.
    if (answer.isEmpty && transcript.messages.at(-1)?.role !== 'toolResult') throw emptyAnswer(scene);
  } catch (error) {
    keepPart(scene, answer.content.length ? answer : (broken ?? answer));
    run.stopped.throwIfAborted();
    throw error;
  }
  // If the new answer has no text, remove what the failed attempt has shown.
  if (broken && !answer.text) events.snapshot('assistant', () => '');
  return { brokenInputs: tidyCalls(scene, answer), message: toMessage(scene, answer, answer.stopReason) };
}

function emptyAnswer({ model }: RunScene): ModelFailure {
  const failure = emptyStream();
  failure.model = model;
  return failure;
}

async function callWithoutRefusedImages(scene: RunScene, answer: AnswerSoFar): Promise<void> {
  const { run, transcript, model, system, tools, level } = scene;
  const messages = conversationOf(transcript);
  const prompt = await toPrompt(system, messages, model);
  const room = model.contextWindow - requestTokens(scene);
  const request = { model, prompt, tools, level, room, stopped: run.stopped };
  try {
    await run.lane.through(run.stopped, () => callModel(request, answer));
  } catch (error) {
    if (!(error instanceof ModelFailure) || !dropRefusedImages(messages, error)) throw error;
    await callWithoutRefusedImages(scene, answer);
  }
}

/** Marks the images that a provider refused: the latest ones, or if there are none, all others. */
function dropRefusedImages(messages: readonly StoredMessage[], { reason, detail }: ModelFailure): boolean {
  const blamed = reason === FailoverReason.BadRequest || reason === FailoverReason.ContentFilter;
  if (!blamed || !/image/i.test(detail.raw ?? '')) return false;
  const lastAnswer = messages.findLastIndex(message => message.role === 'assistant');
  const latest = sentImages(messages.slice(lastAnswer + 1));
  const refused = latest.length ? latest : sentImages(messages);
  for (const image of refused) markRefused(image);
  return refused.length > 0;
}

const sentImages = (messages: readonly StoredMessage[]) =>
  messages
    .flatMap(message => message.content.filter((block): block is ImageBlock => block.type === 'image'))
    .filter(image => !isRefused(image));

function toMessage({ model }: RunScene, answer: AnswerSoFar, stopReason: string): StoredAssistantMessage {
  const content = answer.content.filter(block => block.type !== 'text' || block.text !== '');
  return { role: 'assistant', content, timestamp: Date.now(), usage: answer.usage, model: model.ref, stopReason };
}

/** Tool calls of an incomplete answer are dropped, because they were not executed. */
function keepPart(scene: RunScene, answer: AnswerSoFar): void {
  const message = toMessage(scene, answer, scene.run.stopped.aborted ? StopReason.Aborted : StopReason.Error);
  message.content = message.content.filter(block => block.type !== 'toolCall');
  if (message.content.length) scene.transcript.append(message);
}
