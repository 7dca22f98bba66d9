import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { type CoworkTurnOptions, PromptNotStored, validateCoworkImageAttachmentsForRuntime } from '@main/cowork';
import { buildCoworkImageAttachmentPreviews, stripDataUrlPrefix } from '@shared/cowork/attachments/images';
import { CoworkMessageType } from '@shared/cowork/enums';
import { containsPlanModePrompt } from '@shared/cowork/planMode/markers';
import type { CoworkImageAttachment, CoworkMessageMetadata, CoworkSession } from '@shared/cowork/records';
import { isCronSessionKey } from '@shared/cowork/sessionKeys';
import { stripNullChars } from '@shared/cowork/text';
import type { AnswerOf, ChatSendParams } from '@shared/runtime';
import { buildGoalMetadata, findGoalInPrompt, formatGoalContinuationPrompt } from '../goals/command';
import { changeGoal } from '../goals/goal';
import { addRow } from '../messages/rows';
import { chooseModel, ensureSessionModelForTurn } from '../model/modelSync';
import { readAnnotationImages } from '../prompt/annotationImages';
import { assertOpenClawChatSendPayloadWithinLimit, assertTranscriptSafeForRun } from '../prompt/checks';
import { buildOutboundPrompt } from '../prompt/outboundPrompt';
import { rememberSessionKey, toSessionKey } from '../sessions/sessionKeys';
import { t } from '../texts';
import { memoryOf, type Turns } from '../turns';
import { abortRun } from './abortRun';
import { ActiveTurn } from './activeTurn';
import { failTurn, toError } from './endTurn';
import type { Place } from './line';
import { describeOwnFailure } from './runFailure';
import { showRunning } from './status';
import { createFirstResponseTiming, type FirstResponseTiming } from './timing';
import { bindRunIdToTurn, nextTurnToken } from './turnOfEvent';
import { startTurnTimeoutWatchdog } from './watchdog';

export const CHAT_SEND_TIMEOUT_MS = 90_000;

/** A turn that is being prepared and sent. */
interface Departure {
  session: CoworkSession;
  sessionKey: string;
  agentId: string;
  /** At work until the turn ends, for whatever reason. */
  place: Place;
  turnToken: number;
  prompt: string;
  options: CoworkTurnOptions;
  timing: FirstResponseTiming;
}

/** The road of a turn, from the prompt to the end of the run. What the run does arrives as events. */
export async function runTurn(
  turns: Turns,
  sessionId: string,
  prompt: string,
  options: CoworkTurnOptions = {},
): Promise<void> {
  const place = turns.lines.enter(sessionId);
  // A free session does not wait here, so that it is at work when the call returns.
  if (!turns.lines.isAtWork(sessionId, place)) {
    await place.begun.promise;
    // The turn was dropped while it waited, or stopped just when its time came.
    if (!turns.lines.isAtWork(sessionId, place)) return;
  }

  const session = turns.store.getSession(sessionId, 0);
  if (!session) {
    const error = new PromptNotStored(`Session ${sessionId} not found`);
    turns.lines.end(sessionId, error);
    throw error;
  }
  const text = stripNullChars(prompt);
  if (!options.skipInitialUserMessage) showPrompt(turns, sessionId, text, options);
  // Not awaited, because a stop ends the turn at once, whatever `begin` is waiting for.
  begin(turns, session, place, text, options).catch(error => {
    // The turn may have ended already, by a stop or a lost gateway, and the session may have a newer one.
    if (turns.lines.isAtWork(sessionId, place)) fail(turns, sessionId, toError(error));
  });
  return place.ended.promise;
}

function showPrompt(turns: Turns, sessionId: string, prompt: string, options: CoworkTurnOptions): void {
  try {
    addRow(turns, sessionId, CoworkMessageType.User, prompt, buildUserMessageMetadata(prompt, options));
  } catch (thrown) {
    const error = new PromptNotStored(toError(thrown).message);
    turns.lines.end(sessionId, error);
    throw error;
  }
}

/** What the user chose along with the prompt. The message shows it. */
function buildUserMessageMetadata(prompt: string, options: CoworkTurnOptions): CoworkMessageMetadata | undefined {
  const { messageSkillIds, kitIds, kitReferences, resolvedKitCapabilities } = options;
  const previews = buildCoworkImageAttachmentPreviews(options.imageAttachments);
  const goal = findGoalInPrompt(prompt);
  const metadata: CoworkMessageMetadata = {
    ...(goal && buildGoalMetadata(goal)),
    ...(messageSkillIds?.length && { skillIds: messageSkillIds }),
    ...(kitIds?.length && {
      kitIds,
      ...(kitReferences && { kitReferences }),
      ...(resolvedKitCapabilities && { resolvedKitCapabilities }),
    }),
    ...(previews && { imageAttachmentPreviews: previews }),
    ...(options.selectedTextSnippets?.length && { selectedTextSnippets: options.selectedTextSnippets }),
    ...(options.browserAnnotations?.length && { browserAnnotations: options.browserAnnotations }),
  };
  return Object.keys(metadata).length > 0 ? metadata : undefined;
}

/** Marks the session as running and prepares the turn. */
async function begin(
  turns: Turns,
  session: CoworkSession,
  place: Place,
  prompt: string,
  options: CoworkTurnOptions,
): Promise<void> {
  const sessionId = session.id;
  const timing = createFirstResponseTiming();
  const turnToken = nextTurnToken(turns, sessionId);
  const memory = memoryOf(turns, sessionId);
  memory.stoppedAt = undefined;
  memory.manuallyStopped = false;
  if (options.confirmationMode) memory.confirmationMode = options.confirmationMode;
  const agentId = options.agentId || session.agentId || 'main';
  const sessionKey = toSessionKey(sessionId, agentId);
  rememberSessionKey(turns, sessionId, sessionKey);

  showRunning(turns, sessionId);
  await depart(turns, { session, place, sessionKey, agentId, turnToken, prompt, options, timing });
}

/** Sends the prompt to the runtime. After each wait it checks that the turn was not stopped meanwhile. */
async function depart(turns: Turns, departure: Departure): Promise<void> {
  const { session, sessionKey, agentId, prompt, options, timing } = departure;
  const sessionId = session.id;

  timing.gatewayReadyStartedAtMs = Date.now();
  await turns.link.ensureGatewayClientReady();
  timing.gatewayReadyEndedAtMs = Date.now();
  if (!mayGoOn(turns, departure, 'after the gateway wait')) return;

  assertTranscriptSafeForRun(turns, { sessionId, agentId, sessionKey });

  timing.modelPatchStartedAtMs = Date.now();
  const { model, source } = chooseModel(turns, sessionId, agentId);
  await ensureSessionModelForTurn(turns, {
    sessionId,
    sessionKey,
    model,
    source,
    thinkingLevel: options.thinkingLevel,
  });
  timing.modelPatchEndedAtMs = Date.now();
  if (!mayGoOn(turns, departure, 'after the model sync')) return;

  const goal = options.skipInitialUserMessage ? undefined : findGoalInPrompt(prompt);
  if (goal) {
    await changeGoal(turns, session, goal);
    if (!mayGoOn(turns, departure, 'after the goal was set')) return;
  }

  timing.promptBuildStartedAtMs = Date.now();
  const { systemPrompt, selectedTextSnippets, imageAttachments = [] } = options;
  const annotated = await readAnnotationImages(turns.services.screenshots, {
    sessionId,
    batches: options.browserAnnotations,
    before: imageAttachments.length,
  });
  const outbound = await buildOutboundPrompt(turns, {
    sessionId,
    sessionKey,
    isOfJob: isCronSessionKey(session.claudeSessionId),
    prompt,
    request: goal && formatGoalContinuationPrompt(goal.text),
    systemPrompt,
    model,
    selectedTextSnippets,
    browserAnnotations: annotated.batches,
    timing,
  });
  timing.promptBuildEndedAtMs = Date.now();
  if (!mayGoOn(turns, departure, 'after the prompt build')) return;

  const request = buildRequest(departure, outbound.text, [...imageAttachments, ...annotated.images]);
  await send(turns, departure, request, model ?? '').catch(error => explainRefusal(request, error));
  // If the run was stopped right away, the runtime may not have stored the message.
  if (turns.lines.isAtWork(sessionId, departure.place)) outbound.delivered();
}

function buildRequest(
  { session, sessionKey, options }: Departure,
  message: string,
  imageAttachments: CoworkImageAttachment[],
): ChatSendParams {
  const { skillIds, systemPrompt } = options;
  const images = validateCoworkImageAttachmentsForRuntime(imageAttachments);
  if (!images.ok) throw new Error(images.error);
  const cwd = session.cwd.trim() && path.resolve(session.cwd.trim());
  const request: ChatSendParams = {
    sessionKey,
    message,
    idempotencyKey: randomUUID(),
    deliver: false,
    ...(cwd && { cwd }),
    ...(imageAttachments.length > 0 && {
      attachments: imageAttachments.map(({ name, mimeType, base64Data }) => ({
        name,
        mimeType,
        data: stripDataUrlPrefix(base64Data),
      })),
    }),
    ...(skillIds?.length && { skillIds }),
    ...(containsPlanModePrompt(systemPrompt?.trim()) && { readOnly: true }),
  };
  assertOpenClawChatSendPayloadWithinLimit(session.id, request);
  return request;
}

/** Registers the turn before the request, because events of the run can arrive before the answer. */
async function send(turns: Turns, departure: Departure, request: ChatSendParams, model: string): Promise<void> {
  const { session, sessionKey, place, turnToken, timing } = departure;
  const runId = request.idempotencyKey;
  const turn = new ActiveTurn(turns, {
    sessionId: session.id,
    sessionKey,
    runId,
    turnToken,
    model,
    readOnly: request.readOnly,
    firstResponseTiming: timing,
  });
  turns.activeTurns.set(session.id, turn);
  turns.sessionIdByRunId.set(runId, session.id);
  startTurnTimeoutWatchdog(turns, turn);
  turns.services.setCoworkProxySessionId?.(session.id);

  timing.chatSendStartedAtMs = Date.now();
  const answer = await turns.link
    .requireGatewayClient()
    .request<AnswerOf<'chat.send'>>('chat.send', { ...request }, { timeoutMs: CHAT_SEND_TIMEOUT_MS });
  timing.chatSendAckAtMs = Date.now();
  if (typeof answer?.runId === 'string' && turns.lines.isAtWork(session.id, place)) {
    bindRunIdToTurn(turns, session.id, answer.runId);
  }
}

/** Returns false if the turn was stopped meanwhile. */
function mayGoOn(turns: Turns, { session, place, turnToken }: Departure, checkpoint: string): boolean {
  const sessionId = session.id;
  if (turns.lines.isAtWork(sessionId, place)) return true;
  const memory = turns.sessions.get(sessionId);
  if (memory?.latestTurnToken !== turnToken) return false;
  console.log(
    '[OpenClawRuntime] cancelled turn startup after user stop.',
    `Session ${sessionId}.`,
    `Checkpoint ${checkpoint}.`,
  );
  // Nothing was sent, so there are no late events that would have to be ignored.
  memory.stoppedAt = undefined;
  memory.manuallyStopped = false;
  return false;
}

function fail(turns: Turns, sessionId: string, error: Error): void {
  const turn = turns.activeTurns.get(sessionId);
  // The runtime may have received the request even if its answer was lost.
  if (turn) abortRun(turns, turn);
  console.warn(`[OpenClawRuntime] a turn of session ${sessionId} has failed on its way:`, error);
  failTurn(turns, sessionId, describeOwnFailure(turns, error.message));
}

/** Replaces the runtime's error by a clear one if the session's folder no longer exists. */
async function explainRefusal({ cwd }: ChatSendParams, error: Error): Promise<never> {
  const isThere =
    !cwd ||
    (await stat(cwd)
      .then(found => found.isDirectory())
      .catch(() => false));
  throw isThere ? error : new Error(t('coworkSessionFolderMissing', { path: cwd }));
}
