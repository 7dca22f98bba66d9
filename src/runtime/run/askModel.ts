import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { FailoverReason, type ImageBlock } from '@shared/runtime';
import { log } from '../log';
import { AnswerSoFar, callModel, StopReason } from '../models/call';
import type { Model } from '../models/catalog';
import { ModelFailure } from '../models/failure';
import { isRefused, markRefused, toPrompt } from '../models/prompt';
import { ALL_EXTRAS, type Extras } from '../models/provider';
import type { StoredAssistantMessage, StoredMessage } from '../sessions/message';
import { conversationOf } from './context/conversation';
import type { RunScene } from './scene';

export interface Answer {
  message: StoredAssistantMessage;
  /** Tool input that was no JSON object, by call id. */
  brokenInputs: ReadonlyMap<string, string>;
}

const RETRY_PAUSES_MS = [1_000, 2_000, 4_000, 8_000, 16_000];

/** One answer of the model. What can be helped is tried again; what has come of a broken answer stays. */
export async function askModel(scene: RunScene): Promise<Answer> {
  const { run, events, transcript, model, system, tools, level } = scene;
  let failures = 0;
  let askedTwice = false;
  for (;;) {
    const answer = new AnswerSoFar((stream, text) => events.snapshot(stream, text));
    const messages = conversationOf(transcript);
    try {
      const prompt = await toPrompt(system, messages, model);
      await callModel({ model, prompt, tools, level, stopped: run.stopped }, extrasOf(model), answer);
      if (!isEmpty(answer) || askedTwice) return finished(scene, answer);
      askedTwice = true;
    } catch (error) {
      const helped =
        error instanceof ModelFailure && (dropRefusedField(model, error) || dropRefusedImages(messages, error));
      if (helped) continue;
      if (error instanceof ModelFailure && error.retried && failures < RETRY_PAUSES_MS.length) {
        await pause(RETRY_PAUSES_MS[failures++]!, error, run.stopped).catch(() => {});
        if (!run.stopped.aborted) continue;
      }
      if (error instanceof ModelFailure) error.model = model;
      keepPart(scene, answer);
      run.stopped.throwIfAborted();
      throw error;
    }
  }
}

const isEmpty = (answer: AnswerSoFar) =>
  !answer.text.trim() && !answer.content.some(block => block.type === 'toolCall');

async function pause(usual: number, failure: ModelFailure, stopped: AbortSignal): Promise<void> {
  const ms = failure.detail.retryAfterMs ?? usual * (0.75 + Math.random() / 2);
  log('model', `${failure.reason}: trying again in ${Math.round(ms)} ms`);
  await sleep(ms, undefined, { signal: stopped });
}

function finished({ transcript, model, run }: RunScene, answer: AnswerSoFar): Answer {
  if (isEmpty(answer) && transcript.messages.at(-1)?.role !== 'toolResult') {
    const failure = new ModelFailure('The model gave an empty answer.', FailoverReason.Server);
    failure.model = model;
    throw failure;
  }
  run.stopped.throwIfAborted();
  const brokenInputs = new Map<string, string>();
  const ids = new Set<string>();
  for (const block of answer.content) {
    if (block.type !== 'toolCall') continue;
    const { id } = block;
    if (!id || ids.has(id) || transcript.hasCall(id)) block.id = `call_${randomUUID()}`;
    ids.add(block.id);
    const broken = answer.brokenInputs.get(id);
    if (broken !== undefined) brokenInputs.set(block.id, broken);
  }
  return { message: toMessage(answer, model, stopReasonOf(answer.finish)), brokenInputs };
}

const stopReasonOf = (finish?: string) =>
  finish === 'tool-calls'
    ? StopReason.ToolCalls
    : finish === 'length'
      ? StopReason.Length
      : finish === 'content-filter'
        ? StopReason.ContentFilter
        : StopReason.Stop;

function toMessage(answer: AnswerSoFar, model: Model, stopReason: string): StoredAssistantMessage {
  const content = answer.content.filter(block => block.type !== 'text' || block.text !== '');
  return { role: 'assistant', content, timestamp: Date.now(), usage: answer.usage, model: model.ref, stopReason };
}

/** Calls of a broken answer were never run, so they are not kept. */
function keepPart({ transcript, model, run }: RunScene, answer: AnswerSoFar): void {
  const message = toMessage(answer, model, run.stopped.aborted ? StopReason.Aborted : StopReason.Error);
  message.content = message.content.filter(block => block.type !== 'toolCall');
  if (message.content.length) transcript.append(message);
}

/** By model reference, until the gateway ends. */
const refusedExtras = new Map<string, Partial<Extras>>();

const extrasOf = (model: Model): Extras => ({ ...ALL_EXTRAS, ...refusedExtras.get(model.ref) });

const FIELD_NAMES: [keyof Extras, RegExp][] = [
  ['reasoning', /reasoning|thinking|effort/i],
  ['cacheMarks', /cache_control/i],
  ['streamOptions', /stream_options|include_usage/i],
  ['outputLimit', /max_(completion_|output_)?tokens/i],
];

/** Endpoints differ in what they know: a field of ours that one refuses is left out from now on. */
function dropRefusedField(model: Model, { reason, detail }: ModelFailure): boolean {
  if (reason !== FailoverReason.BadRequest || !detail.raw) return false;
  const extras = extrasOf(model);
  const field = FIELD_NAMES.find(([name, pattern]) => extras[name] && pattern.test(detail.raw!))?.[0];
  if (!field) return false;
  refusedExtras.set(model.ref, { ...refusedExtras.get(model.ref), [field]: false });
  log('model', `${model.ref} refuses ${field}: asking without it`);
  return true;
}

/** The images that came last are to blame; with none of them left, every other one is. */
function dropRefusedImages(messages: readonly StoredMessage[], { reason, detail }: ModelFailure): boolean {
  const blamed = reason === FailoverReason.BadRequest || reason === FailoverReason.ContentFilter;
  if (!blamed || !/image/i.test(detail.raw ?? '')) return false;
  const lastAnswer = messages.findLastIndex(message => message.role === 'assistant');
  const sent = imagesOf(messages).filter(image => !isRefused(image));
  const latest = imagesOf(messages.slice(lastAnswer + 1)).filter(image => !isRefused(image));
  const refused = latest.length ? latest : sent;
  for (const image of refused) markRefused(image);
  return refused.length > 0;
}

const imagesOf = (messages: readonly StoredMessage[]) =>
  messages.flatMap(message => message.content.filter((block): block is ImageBlock => block.type === 'image'));
