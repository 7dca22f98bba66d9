/*
 * Starts, continues and stops the turns of sessions. Starting and continuing both check the
 * prompt, the model and the engine before they change the store, then build the system prompt and
 * the options and hand the turn to the router. `followTurn` waits only briefly for that turn, so
 * the returned session is a snapshot, and later failures reach the window as events. A new session
 * is stored before its turn starts and deleted again if the start is rejected.
 */
import fs from 'node:fs';
import path from 'node:path';
import { setImmediate } from 'node:timers/promises';
import type { MainBridge } from '@main/bridge';
import { AgentId } from '@shared/agents/constants';
import { isValidAgentId } from '@shared/cowork/agentId';
import { cowork } from '@shared/cowork/bridge';
import { prependCodingOptimizationSystemPrompt } from '@shared/cowork/codingOptimization';
import { containsPlanModePrompt } from '@shared/cowork/planMode/markers';
import type { CoworkContinueRequest, CoworkStartRequest } from '@shared/cowork/records';
import { buildSessionTitleFromPrompt } from '@shared/cowork/sessionTitle';
import { errorText } from '@shared/errorText';
import { PromptNotStored, TurnFailed } from '../runtime';
import { t } from '../texts';
import type { CoworkHandlerDeps } from './deps';
import { ensureEngine } from './engineReady';
import { mergeCoworkSystemPrompt } from './systemPrompt';
import { buildTurnOptions, readAttachments, requirePrompt } from './turnInput';

/** Handles requests to start, continue and stop a session. The answers of the agent are sent as events. */
export function registerTurnRequests({ handle }: MainBridge, deps: CoworkHandlerDeps): void {
  handle(cowork.startSession, 'Failed to start session', request => startSession(deps, request));
  handle(cowork.continueSession, 'Failed to continue session', request => continueSession(deps, request));

  handle(cowork.stopSession, 'Failed to stop session', sessionId => deps.router.stopSession(sessionId));

  handle(cowork.setSessionCodingOptimization, 'Failed to update session', ({ sessionId, enabled }) => {
    // Only a real true turns it on; any other value is stored as false.
    deps.getCoworkStore().updateSession(sessionId, { codingOptimized: enabled === true }, { touchUpdatedAt: false });
  });
}

async function startSession(deps: CoworkHandlerDeps, request: CoworkStartRequest) {
  const receivedAt = Date.now();
  const store = deps.getCoworkStore();
  const agentId = request.agentId?.trim() || AgentId.Main;
  const modelOverride = request.modelOverride?.trim() ?? '';
  // The prompt and attachments are checked first, so a bad request fails before the engine is
  // prepared or a session is stored.
  requirePrompt(request);
  const attachments = readAttachments(request);
  // The format is checked before the store is asked. The main agent is accepted without a stored
  // record.
  if (!isValidAgentId(agentId) || (agentId !== AgentId.Main && !store.getAgent(agentId))) {
    throw new Error(`Agent ${agentId} not found`);
  }
  // Comes before the engine check, so a run without a usable model fails without waiting for the
  // engine.
  await requireModel(deps, { agentId, modelOverride });
  const notReady = await ensureEngine(deps);
  // Returned as the answer, not thrown; no session has been created yet.
  if (notReady) return notReady;

  const config = store.getConfig();
  const codingOptimized = request.codingOptimized ?? config.codingOptimizationEnabled;
  // An empty prompt in the request counts as given and does not fall back to the configured one.
  const basePrompt = mergeCoworkSystemPrompt(deps, request.systemPrompt ?? config.systemPrompt);
  // Plan mode and what was selected apply to one turn only, so their prompt must not be stored with the session.
  const isForOneTurn =
    containsPlanModePrompt(basePrompt) || !!request.activeSkillIds?.length || !!request.kitIds?.length;
  // The turn itself still runs with `basePrompt`; only the stored prompt is replaced by the
  // configured one.
  const keptPrompt = isForOneTurn ? mergeCoworkSystemPrompt(deps, config.systemPrompt) : basePrompt;
  // The working directory is resolved while the arguments are evaluated, so an unusable one throws
  // before the session is stored.
  const { id } = store.createSession(
    request.title?.trim() || buildSessionTitleFromPrompt(request.prompt, t('coworkNewSessionTitle')),
    resolveTaskWorkingDirectory(request.cwd?.trim() || deps.resolveAgentDefaultWorkingDirectory(agentId)),
    keptPrompt,
    config.executionMode,
    request.activeSkillIds,
    agentId,
    modelOverride,
    codingOptimized,
  );
  const options = {
    ...buildTurnOptions(id, request, attachments, prependCodingOptimizationSystemPrompt(basePrompt, codingOptimized)),
    agentId,
    thinkingLevel: request.thinkingLevel,
  };
  logFirstResponseTiming(id, request, `prepared in ${Date.now() - receivedAt} ms`);
  try {
    await followTurn(deps, id, 'start', deps.router.startSession(id, request.prompt, options));
  } catch (error) {
    // Reached if the router throws at once or the prompt was not stored. Without this, an empty
    // session would stay in the list.
    store.deleteSession(id);
    throw error;
  }
  // Read again after the start, so that the answer contains what the turn has stored by now.
  const session = store.getSession(id);
  if (!session) throw new Error(`Session ${id} not found`);
  return { session };
}

async function continueSession(deps: CoworkHandlerDeps, request: CoworkContinueRequest) {
  const receivedAt = Date.now();
  const { sessionId } = request;
  const store = deps.getCoworkStore();
  requirePrompt(request);
  logFirstResponseTiming(sessionId, request, 'received');
  await requireModel(deps, { sessionId });
  const notReady = await ensureEngine(deps);
  if (notReady) return notReady;

  const session = store.getSession(sessionId, 0);
  const keepsPlanMode = containsPlanModePrompt(session?.systemPrompt);
  // A stored prompt with plan mode is replaced by the configured one, or plan mode would apply to
  // every later turn.
  const keptPrompt = keepsPlanMode ? store.getConfig().systemPrompt : session?.systemPrompt;
  const basePrompt = mergeCoworkSystemPrompt(deps, request.systemPrompt ?? keptPrompt);
  // The request decides first, then the session, then the settings. If the request has no value,
  // the session has false and the settings have true, the result is false.
  const codingOptimized =
    request.codingOptimized ?? session?.codingOptimized ?? store.getConfig().codingOptimizationEnabled;
  // Stored only if it differs, so that later turns without a value of their own keep this choice.
  if (session && codingOptimized !== session.codingOptimized) {
    store.updateSession(sessionId, { codingOptimized }, { touchUpdatedAt: false });
  }
  if (keepsPlanMode) {
    // Stores the replacement, not the prompt of this request. The merge can return undefined, so
    // an empty text is written to overwrite the old prompt.
    store.updateSession(sessionId, { systemPrompt: mergeCoworkSystemPrompt(deps, keptPrompt) ?? '' });
    console.log(`[Cowork] removed a legacy persisted plan mode prompt from session ${sessionId}.`);
  }

  const attachments = readAttachments(request);
  const systemPrompt = prependCodingOptimizationSystemPrompt(basePrompt, codingOptimized);
  const options = buildTurnOptions(sessionId, request, attachments, systemPrompt);
  logFirstResponseTiming(sessionId, request, `prepared in ${Date.now() - receivedAt} ms`);
  await followTurn(deps, sessionId, 'continue', deps.router.continueSession(sessionId, request.prompt, options));
  return { session: store.getSession(sessionId) };
}

/** Throws the reason if the run has no model or can't use it now. */
async function requireModel(
  { modelRefs, runGate }: CoworkHandlerDeps,
  run: { sessionId?: string; agentId?: string; modelOverride?: string },
): Promise<void> {
  const modelRef = modelRefs.resolveCoworkRunModelRef(run);
  if (!modelRef) throw new Error(t('coworkErrorNoModel'));
  const gate = await runGate.ensureServerModelReadyForRun(modelRef);
  if (!gate.allowed) throw new Error(gate.error);
}

/**
 * The request returns long before the turn ends, so failures are sent as events. Only if the prompt could not be stored
 * does the request itself fail. The window then still has the text.
 */
async function followTurn(deps: CoworkHandlerDeps, sessionId: string, what: string, turn: Promise<void>) {
  // Tells whether the request can still fail. It is false until the race below is over.
  let isAnswered = false;
  const followed = turn.catch(error => {
    console.error(`[Cowork] ${what} error:`, error);
    // Publishing this one too would report the same failure twice.
    if (error instanceof TurnFailed) return;
    // After the race nobody waits for this promise, so a late `PromptNotStored` is published like
    // other errors.
    if (error instanceof PromptNotStored && !isAnswered) throw error;
    deps.bridge.publish(cowork.onStreamError, { sessionId, error: errorText(error) });
  });
  // Let the prompt be sent before reading a possibly long page of messages.
  await Promise.race([followed, setImmediate()]);
  // A rejection that is ready before the immediate callback wins the race and skips this line, so
  // the request fails. Otherwise the request is answered while the turn goes on.
  isAnswered = true;
}

function logFirstResponseTiming(sessionId: string, request: CoworkStartRequest, stage: string): void {
  // Only the name, type and encoded length of an image are logged. Base64 is about a third longer
  // than the image: 300 bytes give 400 characters.
  const images = (request.imageAttachments ?? []).map(
    ({ name, mimeType, base64Data }) => `${name} (${mimeType}, ${base64Data.length} characters)`,
  );
  const attached = images.length > 0 ? ` Images: ${images.join(', ')}.` : '';
  console.log(
    `[CoworkFirstResponseTiming] Session ${sessionId} ${stage}. Prompt length ${request.prompt.length}.${attached}`,
  );
}

/** Returns the absolute path and creates the directory if necessary. */
function resolveTaskWorkingDirectory(workspaceRoot: string): string {
  const directory = path.resolve(workspaceRoot);
  // Matches a bare drive such as C:\ but not C:\work. The message appends a folder name to the
  // root, which gives C:\Projects.
  if (process.platform === 'win32' && /^[a-z]:\\?$/i.test(directory)) {
    throw new Error(
      `Cannot use a drive root as the working directory (${directory}). Please select a subfolder instead, for example: ${directory}Projects`,
    );
  }
  // A missing path gives undefined here instead of an error. Other failures, such as denied
  // access, still throw.
  const found = fs.statSync(directory, { throwIfNoEntry: false });
  if (found && !found.isDirectory()) throw new Error(`Selected workspace is not a directory: ${directory}`);
  if (!found) fs.mkdirSync(directory, { recursive: true });
  return directory;
}
