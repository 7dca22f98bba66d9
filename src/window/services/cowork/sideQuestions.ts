/*
 * Puts questions to the agent beside its main work and tracks them as entries in the session's
 * thread in the store. A draft is composed with its excerpts and the earlier entries, stored as a
 * pending entry, and only then sent over the bridge. That pending status governs what follows: it
 * blocks a second question in the same session and is the condition for a stop request. Refusals
 * and thrown errors settle the entry as failed, while a confirmed stop settles it as stopped. The
 * answer itself is not handled here.
 */
import {
  buildCoworkBtwComposerQuestion,
  buildCoworkBtwContextualQuestion,
  createCoworkBtwRunId,
  normalizeCoworkBtwQuestion,
} from '@shared/cowork/btw/question';
import { CoworkBtwStatus } from '@shared/cowork/enums';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { store } from '@window/state/store';
import { t } from '../i18n';
import { showErrorToast, showToast } from '../windowEvents';
import { coworkBridge } from './bridge';
import { logDiagnostic } from './diagnostics';
import { classifyError } from './errors';
import { coworkActions, coworkState } from './sessionState';

interface SideQuestion {
  sessionId: string;
  /**
   * Ties the stored entry, the request and a later stop together. It must be unique across
   * sessions, because `stopping` holds run ids alone.
   */
  runId: string;
  /** What the agent gets. */
  question: string;
  /** What the side chat shows: the user's own words. */
  displayQuestion?: string;
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
}

/**
 * Asks in the session's side chat, with the answered questions of the chat as context. Returns true when the question was
 * taken.
 */
export async function askInSideChat(
  sessionId: string,
  draft: string,
  selectedTextSnippets: CoworkSelectedTextSnippet[],
): Promise<boolean> {
  const displayQuestion = normalizeCoworkBtwQuestion(draft);
  const composed = buildCoworkBtwComposerQuestion(displayQuestion, selectedTextSnippets);
  if (!composed) {
    showToast(t('coworkBtwEmptyQuestion'));
    return false;
  }
  // Read before submitBtw appends the new entry, so the question does not turn up in its own
  // context.
  const entries = entriesOf(sessionId);
  const question = buildCoworkBtwContextualQuestion(entries, composed);
  const runId = createCoworkBtwRunId();
  logDiagnostic(
    'debug',
    `submitted side-chat draft for session ${sessionId}; run is ${runId}; display characters=${displayQuestion.length}; request characters=${question.length}; selected excerpts=${selectedTextSnippets.length}; previous entries=${entries.length}`,
  );
  return submitBtw({ sessionId, runId, question, displayQuestion, selectedTextSnippets });
}

type Run = Pick<SideQuestion, 'sessionId' | 'runId'>;

/** Stop requests that are under way, by run id. */
const stopping = new Set<string>();

/** Asks the agent something beside its work. Returns true when the question was taken; the answer comes later. */
export async function submitBtw(options: SideQuestion): Promise<boolean> {
  const { sessionId, runId, selectedTextSnippets = [] } = options;
  const { submitBtw: submit, onStreamBtwResult } = coworkBridge();
  // The answer comes later than this call, so a bridge that can submit but has no result stream
  // counts as unavailable too.
  if (!submit || !onStreamBtwResult) {
    showToast(t('coworkBtwUnavailable'));
    logDiagnostic('warn', `[CoworkBtw] API unavailable for session ${sessionId}`);
    return false;
  }
  const question = normalizeCoworkBtwQuestion(options.question);
  if (!question) return false;
  // No await lies between this check and the append below, so of two quick submissions the second
  // finds the entry of the first.
  const pending = entriesOf(sessionId).find(({ status }) => status === CoworkBtwStatus.Pending);
  if (pending) {
    showToast(t('coworkBtwAlreadyPending'));
    logDiagnostic(
      'debug',
      `[CoworkBtw] ignored duplicate submission for session ${sessionId}; pending=${pending.runId}`,
    );
    return false;
  }

  // What the entry shows depends on the excerpts when no words are left here. With one excerpt it
  // stores '' and the excerpt, so the composed text meant for the agent stays out of sight; with
  // none it falls back to the question that is sent.
  const shown = normalizeCoworkBtwQuestion(options.displayQuestion ?? options.question);
  const hasSnippets = selectedTextSnippets.length > 0;
  store.dispatch(coworkActions.openBtwThread({ sessionId }));
  // Stored before the request goes out, because settle looks the entry up by run id and does
  // nothing if it finds none.
  store.dispatch(
    coworkActions.appendBtwEntry({
      runId,
      sessionId,
      question: shown || (hasSnippets ? '' : question),
      ...(hasSnippets && { selectedTextSnippets }),
      status: CoworkBtwStatus.Pending,
      createdAt: Date.now(),
    }),
  );
  logDiagnostic('debug', `[CoworkBtw] submitting run ${runId} for session ${sessionId}; chars=${question.length}`);
  try {
    const answer = await submit({ sessionId, runId, question });
    // The entry stays pending here, since success only means that the question was taken.
    if (answer?.success) return true;
    const error = answer?.error ? classifyError(answer.error) : t('coworkBtwFailed');
    fail(options, error);
    logDiagnostic('warn', `[CoworkBtw] rejected run ${runId} for session ${sessionId}; errorChars=${error.length}`);
  } catch (thrown) {
    const error = errorText(thrown, t('coworkBtwFailed'));
    fail(options, error);
    logDiagnostic(
      'error',
      `[CoworkBtw] transport failed for run ${runId} in session ${sessionId}; errorType=${typeOf(thrown)}; errorChars=${error.length}`,
    );
  }
  return false;
}

/** Stops a question that has no answer yet. Returns true when the request was answered with success. */
export async function abortBtw({ sessionId, runId }: Run): Promise<boolean> {
  // A stop for an entry that has been settled meanwhile, or for a run of another session, ends
  // here without a request.
  if (!isPending({ sessionId, runId })) {
    logDiagnostic(
      'debug',
      `[CoworkBtw] ignored stop without a matching pending renderer request; session=${sessionId}; run=${runId}`,
    );
    return false;
  }
  // The entry is still pending while a stop is under way, so the check above would let a second
  // one through.
  if (stopping.has(runId)) {
    logDiagnostic('debug', `[CoworkBtw] ignored duplicate stop; session=${sessionId}; run=${runId}`);
    return false;
  }
  const { abortBtw: abort } = coworkBridge();
  if (!abort) {
    showToast(t('coworkBtwUnavailable'));
    logDiagnostic('warn', `[CoworkBtw] stop API unavailable for session ${sessionId}`);
    return false;
  }
  // Added only after the early returns. They lie outside the try, so the finally block would not
  // remove the id and later stops of this run would be ignored.
  stopping.add(runId);
  logDiagnostic('debug', `[CoworkBtw] stopping run ${runId} for session ${sessionId}`);
  try {
    const answer = await abort({ sessionId, runId });
    if (!answer?.success) {
      const error = answer?.error ? classifyError(answer.error) : t('coworkBtwStopFailed');
      showErrorToast(error);
      logDiagnostic(
        'warn',
        `[CoworkBtw] stop rejected for run ${runId} in session ${sessionId}; errorChars=${error.length}`,
      );
      return false;
    }
    // Success without `aborted` leaves the entry's status alone, yet the function still returns
    // true.
    if (answer.aborted) settle({ sessionId, runId }, { status: CoworkBtwStatus.Stopped });
    logDiagnostic(
      'debug',
      `[CoworkBtw] stop completed for run ${runId} in session ${sessionId}; aborted=${answer.aborted ? 'yes' : 'no'}`,
    );
    return true;
  } catch (thrown) {
    showErrorToast(t('coworkBtwStopFailed'));
    logDiagnostic(
      'error',
      `[CoworkBtw] stop transport failed for run ${runId} in session ${sessionId}; errorType=${typeOf(thrown)}`,
    );
    return false;
  } finally {
    // Released after failures too, so that a stop that did not work can be tried again while the
    // entry is pending.
    stopping.delete(runId);
  }
}

function fail(run: Run, error: string): void {
  settle(run, { status: CoworkBtwStatus.Failed, error });
  showErrorToast(error);
}

/** An entry that is no longer pending stays as it is. */
function settle({ sessionId, runId }: Run, outcome: { status: CoworkBtwStatus; error?: string }): void {
  const entry = entriesOf(sessionId).find(asked => asked.runId === runId);
  // The entry is looked up afresh because it may have changed during the request. The outcome is
  // spread last so that its status replaces the one in the entry.
  if (entry) store.dispatch(coworkActions.settleBtwEntry({ ...entry, completedAt: Date.now(), ...outcome }));
}

/**
 * A session without a thread yields an empty list, so callers need no check of their own.
 */
const entriesOf = (sessionId: string) => coworkState().btwThreadsBySessionId[sessionId]?.entries ?? [];

const isPending = ({ sessionId, runId }: Run) =>
  entriesOf(sessionId).some(entry => entry.runId === runId && entry.status === CoworkBtwStatus.Pending);

/**
 * Gives 'TypeError' for a thrown TypeError and 'string' for a thrown string.
 */
const typeOf = (thrown: unknown) => (thrown instanceof Error ? thrown.name : typeof thrown);
