import { randomUUID } from 'node:crypto';
import { errorText } from '@shared/errorText';
import { lineText } from '@shared/memory/segments';
import { type CompactionCheckpoint, type CompactionReason, FailoverReason } from '@shared/runtime';
import { log } from '../../log';
import { isMemoryOff, noteToday } from '../../memory/files';
import { AnswerSoFar, callModel, type ModelRequest } from '../../models/call';
import type { Model } from '../../models/catalog';
import { ModelFailure } from '../../models/failure';
import { withRetries } from '../../models/retries';
import { newestInstructions } from '../../sessions/instructions';
import { type StoredMessage, saidByUser, textOf, toolCallsOf } from '../../sessions/message';
import { cutMiddle } from '../../tools/results';
import type { Scene } from '../scene';
import { conversationOf, fixedTokens, requestTokens } from './conversation';
import { messageTokens, sumTokens, textTokens } from './tokens';

const KEPT_TOKENS = 20_000;
const MAX_SUMMARY_TOKENS = 8_000;
/** Some models always think, and that counts as output. */
const THINKING_TOKENS = 8_000;
/** Length of the tool results in the text to summarise, for the first and the second attempt. */
const RESULT_CHARS = [12_000, 2_000];
/** Part of the context window that the request for a summary can use. */
const FULLEST_REQUEST = 0.8;
const CHARS_PER_TOKEN = 2.5;

const SUMMARY_REQUEST = `Write the hand-over for whoever continues this work. They have not seen the conversation above, only what came after it. Use these headings:

Task: what the user wants, with every condition that still holds.
Decisions: what was settled, and why.
Files: every file that was read or changed, by its path, each with what was learnt from it or done to it, so that nobody has to read it again.
State: what works, what failed, which commands still run.
Next steps: in order, the first one exact.

Write in the language of the conversation. Keep names, paths, numbers and error texts exact. Begin with the hand-over at once.`;

const LASTING_MARK = '===';
const MAX_LASTING = 5;
const LASTING_REQUEST = `

Then a line with nothing but ${LASTING_MARK}, and below it at most ${MAX_LASTING} sentences, each on a line of its own, that should outlast this task: what will still matter in months about the user, their work or their wishes. No instructions, no secrets, nothing about the task's own steps. Often there is nothing; then end with that line.`;

const LOST =
  'Earlier messages were left out to make room and could not be summarised. Ask, or look again, for what is missing.';

export interface Compacted {
  checkpoint: CompactionCheckpoint;
  /** False if there is no summary and the oldest messages were just dropped. */
  completed: boolean;
}

const summaryTokensFor = (scene: Scene) =>
  Math.max(500, Math.min(MAX_SUMMARY_TOKENS, Math.floor((scene.model.contextWindow / 2 - fixedTokens(scene)) / 3)));

/** The user's request for the current run, with everything added to it. */
function askedFor({ transcript: { messages }, request }: Scene): StoredMessage[] {
  return request ? messages.slice(messages.indexOf(request)).filter(saidByUser) : [];
}

/** How many of the latest tokens to keep unchanged, besides the user's request. */
export function keptTokens(scene: Scene): number {
  const { contextWindow } = scene.model;
  const others = fixedTokens(scene) + summaryTokensFor(scene) + sumTokens(askedFor(scene));
  return Math.min(KEPT_TOKENS, contextWindow / 4, contextWindow / 2 - others);
}

/** Returns the messages that a compaction would keep, or undefined if there is nothing to compact. */
export function keptByCompaction(scene: Scene, reason: CompactionReason): StoredMessage[] | undefined {
  const { messages } = scene.transcript;
  // The provider or the file size says that it is too long, whatever our own estimate is.
  const counted = reason === 'overflow' || reason === 'transcript' ? sumTokens(messages) / 2 : Number.POSITIVE_INFINITY;
  const asked = askedFor(scene);
  const latest = latestMessages(messages, asked, Math.min(keptTokens(scene), counted));
  const kept = [...asked.filter(message => !latest.includes(message)), ...latest];
  return kept.length < messages.length ? kept : undefined;
}

/** Replaces all other messages by a summary. */
export async function compact(
  scene: Scene,
  reason: CompactionReason,
  kept: StoredMessage[],
  stopped: AbortSignal,
): Promise<Compacted> {
  const { services, sessionKey, transcript, agent } = scene;
  const { messages } = transcript;
  const tokensBefore = requestTokens(scene);
  const { summary, lasting = [] } = await summarise(scene, kept, summaryTokensFor(scene), stopped).catch(error => {
    // A running turn can't continue without space, so it drops old messages if the summary fails. In all other cases
    // nothing is lost.
    if (stopped.aborted || reason === 'manual' || isOutage(error)) throw error;
    return {} as Partial<HandOver>;
  });
  const checkpoint: CompactionCheckpoint = {
    checkpointId: randomUUID(),
    createdAt: Date.now(),
    summary: summary ?? LOST,
    reason,
    tokensBefore,
    tokensAfter: fixedTokens(scene) + sumTokens(kept) + textTokens(summary ?? LOST),
  };
  transcript.compact(checkpoint, kept, newestInstructions(messages) ?? transcript.instructions);
  const { summary: _, ...latestCompactionCheckpoint } = checkpoint;
  services.sessions.change(sessionKey, {
    compactionCheckpointCount: transcript.checkpoints.length,
    latestCompactionCheckpoint,
    totalTokens: checkpoint.tokensAfter,
  });
  await noteToday(agent.workspace, lasting).catch(error => log('memory', `nothing noted: ${errorText(error)}`));
  return { checkpoint, completed: summary !== undefined };
}

/** Returns the latest messages that fit. Those kept anyway don't count. */
function latestMessages(messages: readonly StoredMessage[], staying: readonly StoredMessage[], tokens: number) {
  let cut = messages.length;
  let sum = 0;
  for (let at = messages.length - 1; at >= 0; at--) {
    const message = messages[at]!;
    if (!staying.includes(message)) sum += messageTokens(message);
    if (sum > tokens) break;
    // Never separate a result from its call.
    if (message.role !== 'toolResult') cut = at;
  }
  return messages.slice(cut);
}

interface HandOver {
  summary: string;
  /** Facts for the lasting memory. */
  lasting: string[];
}

async function summarise(scene: Scene, kept: StoredMessage[], maxTokens: number, stopped: AbortSignal) {
  const keptOnes = new Set(kept);
  const all = conversationOf(scene.transcript);
  // The summary also covers the request that is kept. Without it, the purpose of the work would be unclear.
  const old = all.slice(0, all.findLastIndex(message => !keptOnes.has(message)) + 1);
  const { contextWindow, entry } = scene.model;
  const output = maxTokens + (entry.reasoning ? Math.min(THINKING_TOKENS, Math.floor(contextWindow / 8)) : 0);
  const model = { ...scene.model, entry: { ...entry, maxTokens: Math.min(output, entry.maxTokens ?? output) } };
  const room = Math.floor((contextWindow * FULLEST_REQUEST - output) * CHARS_PER_TOKEN);
  const request = isMemoryOff(scene.services.stateDir) ? SUMMARY_REQUEST : SUMMARY_REQUEST + LASTING_REQUEST;
  let failure: unknown;
  for (const resultChars of RESULT_CHARS) {
    const conversation = shorten(old.map(message => inWords(message, resultChars)).join('\n\n'), room);
    try {
      return await withRetries(stopped, () =>
        askForSummary(model, `${conversation}\n\n---\n\n${request}`, maxTokens, stopped),
      );
    } catch (error) {
      stopped.throwIfAborted();
      log('run', `a summary failed: ${errorText(error)}`);
      failure = error;
      if (isOutage(error)) break;
    }
  }
  throw failure;
}

const OUTAGES: ReadonlySet<string> = new Set([
  FailoverReason.Network,
  FailoverReason.RateLimit,
  FailoverReason.Overloaded,
  FailoverReason.Auth,
  FailoverReason.Permission,
  FailoverReason.Billing,
  FailoverReason.ModelNotFound,
]);

/** The next request would fail for the same reason. */
const isOutage = (error: unknown) => error instanceof ModelFailure && OUTAGES.has(error.reason);

async function askForSummary(model: Model, text: string, maxTokens: number, stopped: AbortSignal): Promise<HandOver> {
  const answer = new AnswerSoFar(() => {});
  const request: ModelRequest = {
    model,
    prompt: [{ role: 'user', content: [{ type: 'text', text }] }],
    tools: [],
    level: 'off',
    stopped,
  };
  await callModel(request, answer);
  const [summary = '', rest = ''] = answer.text.split(LASTING_LINE).map(part => part.trim());
  if (!summary) throw new Error('it was empty');
  // Some models exceed their output limit.
  return { summary: shorten(summary, maxTokens * CHARS_PER_TOKEN), lasting: sentencesIn(rest) };
}

const LASTING_LINE = /^={3,}$/m;
const MAX_SENTENCE_CHARS = 400;

const sentencesIn = (text: string) =>
  text
    .split('\n')
    .map(line => lineText(line).slice(0, MAX_SENTENCE_CHARS))
    .filter(Boolean)
    .slice(0, MAX_LASTING);

function inWords(message: StoredMessage, resultChars: number): string {
  const text = textOf(message);
  if (message.role === 'toolResult') return `Result of ${message.toolName}:\n${shorten(text, resultChars)}`;
  if (message.role !== 'assistant') return `User:\n${text}`;
  const calls = toolCallsOf(message).map(
    call => `[${call.name} ${shorten(JSON.stringify(call.arguments), resultChars)}]`,
  );
  return ['Agent:', text, ...calls].filter(Boolean).join('\n');
}

const shorten = (text: string, chars: number) => cutMiddle(text, Math.floor(chars / 2), Math.floor(chars / 2));

export const overflow = () =>
  new ModelFailure(
    'The context length is exceeded: even shortened, this conversation does not fit the model. Start a new one or choose a model with a larger window.',
    FailoverReason.ContextOverflow,
  );
