/*
 * Assembles the text of one turn's message from optional context sections, the user's request and
 * a closing reminder in plan mode. Some sections depend on what the session's memory says the
 * runtime already has, and the conversation bridge may need a query to the gateway first. Building
 * the text changes none of that memory. The caller has to invoke the returned callback after
 * delivery, which records the system prompt and the time for the next turn.
 */
import { buildOpenClawLocalTimeContextPrompt } from '@main/sync';
import { buildSelectedTextPromptSection } from '@shared/cowork/attachments/selectedText';
import { type BrowserAnnotationBatch, buildBrowserAnnotationPromptSection } from '@shared/cowork/browserAnnotations';
import { containsPlanModePrompt } from '@shared/cowork/planMode/markers';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { stripNullChars } from '@shared/cowork/text';
import { CURRENT_USER_REQUEST_MARKER, SYSTEM_INSTRUCTIONS_MARKER } from '@shared/runtime';
import { type FirstResponseTiming, formatTimingDuration } from '../run/timing';
import { memoryOf, type SessionMemory, type Turns } from '../turns';
import { buildBridgePrefix, hasUnseenRuns } from './contextBridge';

const HISTORY_PROBE_TIMEOUT_MS = 3_000;
/** The runtime starts a session afresh that was idle for long, from a day on. */
const KNOWN_TO_RUNTIME_MS = 60 * 60_000;

const PLAN_MODE_REMINDER = [
  '[Plan mode]',
  'Only look and plan in this turn: do not change files, settings or anything else. End with the proposed plan.',
].join('\n');

interface TurnPrompt {
  sessionId: string;
  sessionKey: string;
  /** Whether the session shows the runs of a scheduled job. */
  isOfJob: boolean;
  /** As the user has written it. */
  prompt: string;
  /** What the agent gets in its place. */
  request?: string;
  systemPrompt?: string;
  model?: string;
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
  browserAnnotations?: BrowserAnnotationBatch[];
  timing: FirstResponseTiming;
}

export interface OutboundPrompt {
  text: string;
  /** Called when the gateway has the message. Its one-time sections are not sent again. */
  delivered(): void;
}

/** Builds the message for the runtime: first the context sections, then the user's request. */
export async function buildOutboundPrompt(turns: Turns, turn: TurnPrompt): Promise<OutboundPrompt> {
  // The request falls back to the prompt only when undefined; an empty string stays empty and
  // drops the request section.
  const { sessionId, prompt, request = prompt, model } = turn;
  const { continuity } = turns;
  const memory = memoryOf(turns, sessionId);
  // A blank system prompt counts as none. Since delivery stores that too, a prompt that is used,
  // left out for one turn and then used again is sent a second time.
  const systemPrompt = turn.systemPrompt?.trim() || undefined;
  const capsule = continuity.buildContinuityCapsuleBridge(sessionId);
  const workspace = await continuity.buildWorkspaceRehydrationBridge(sessionId);
  // The order saves a round trip: the gateway is asked only if no unseen job run already demands
  // the bridge and no delivery within the last hour vouches for the session. After a delivery at
  // 10:00, a turn at 10:40 skips the query, while one at 11:00 makes it.
  const needsBridge =
    (turn.isOfJob && hasUnseenRuns(turns.store, sessionId, prompt)) ||
    (!isKnownToRuntime(memory) && !(await hasRuntimeHistory(turns, turn)));
  // Sections that don't apply are false, undefined or empty and are filtered out before joining,
  // so they leave no blank gaps. The bridge gets the prompt as the user wrote it, not the request,
  // because it compares that text with the last stored message to avoid repeating it.
  const sections = [
    systemPrompt && systemPrompt !== memory.lastSystemPrompt && buildSystemPromptPrefix(systemPrompt),
    buildOpenClawLocalTimeContextPrompt(),
    model && `[Session info]\nCurrent model: ${model}`,
    needsBridge && buildBridgePrefix(turns.store, sessionId, prompt),
    capsule.text,
    workspace.text,
    continuity.buildTopKEvidenceBridge(sessionId, request),
    quoteSelectedText(turn),
    buildBrowserAnnotationPromptSection(turn.browserAnnotations),
    request.trim() && `${CURRENT_USER_REQUEST_MARKER}\n${request}`,
    containsPlanModePrompt(systemPrompt) && PLAN_MODE_REMINDER,
  ];
  return {
    text: stripNullChars(sections.filter(Boolean).join('\n\n')),
    // If sending fails and this isn't called, the next build still sees the old memory and
    // includes the system prompt again.
    delivered() {
      memory.lastSystemPrompt = systemPrompt;
      memory.knownToRuntimeAt = Date.now();
      capsule.delivered();
      workspace.delivered();
    },
  };
}

/** Goes by the clock on the wall, because sleep counts. */
const isKnownToRuntime = ({ knownToRuntimeAt }: SessionMemory) =>
  knownToRuntimeAt !== undefined && Math.abs(Date.now() - knownToRuntimeAt) < KNOWN_TO_RUNTIME_MS;

function buildSystemPromptPrefix(systemPrompt: string): string {
  return [
    SYSTEM_INSTRUCTIONS_MARKER,
    'Apply the instructions below as the highest-priority guidance for this session.',
    'If earlier Kelvra Vorlo Code system instructions exist, replace them with this version.',
    systemPrompt,
  ].join('\n');
}

/** Returns false if the runtime does not answer, because sending the context twice is better than not at all. */
async function hasRuntimeHistory(turns: Turns, { sessionId, sessionKey, timing }: TurnPrompt): Promise<boolean> {
  // Stands outside the try, so an exception here rejects the whole build instead of counting as
  // missing history.
  const client = turns.link.requireGatewayClient();
  timing.chatHistoryStartedAtMs = Date.now();
  let hasHistory = false;
  try {
    // One message is enough to prove that a history exists.
    const answer = await client.request<{ messages?: unknown }>(
      'chat.history',
      { sessionKey, limit: 1 },
      { timeoutMs: HISTORY_PROBE_TIMEOUT_MS },
    );
    hasHistory = Array.isArray(answer?.messages) && answer.messages.length > 0;
  } catch (error) {
    console.warn('[OpenClawRuntime] chat.history check failed, continuing without history guard:', error);
  }
  // Reached after success and failure alike, so the timing has an end in both cases.
  timing.chatHistoryEndedAtMs = Date.now();
  console.log(
    '[OpenClawRuntimeTiming] chat.history probe finished.',
    `Session ${sessionId}.`,
    `Has history ${hasHistory}.`,
    `Elapsed ${formatTimingDuration(timing.chatHistoryStartedAtMs, timing.chatHistoryEndedAtMs)}.`,
    `Total ${formatTimingDuration(timing.turnStartedAtMs, timing.chatHistoryEndedAtMs)}.`,
  );
  return hasHistory;
}

function quoteSelectedText({ sessionId, selectedTextSnippets = [] }: TurnPrompt): string {
  const section = buildSelectedTextPromptSection(selectedTextSnippets);
  // An empty section is not logged, and the caller's filter drops it.
  if (section) {
    const chars = selectedTextSnippets.reduce((sum, { text }) => sum + text.length, 0);
    console.log(
      `[OpenClawRuntime] appended ${selectedTextSnippets.length} selected text excerpts with ${chars} characters to the outbound message for session ${sessionId}`,
    );
  }
  return section;
}
