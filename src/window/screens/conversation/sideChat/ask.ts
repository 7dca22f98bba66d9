/*
 * Turns the side chat's draft into a request and clears the composer once the service has taken
 * it. Two versions of the question travel together: the normalized text for display, and the
 * longer one with excerpts and earlier entries for the agent. All values come from the `thread`
 * passed in, so they stay as they were at the time of sending.
 */
import {
  buildCoworkBtwComposerQuestion,
  buildCoworkBtwContextualQuestion,
  createCoworkBtwRunId,
  normalizeCoworkBtwQuestion,
} from '@shared/cowork/btw/question';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showToast } from '@window/services/windowEvents';
import { type CoworkBtwThread, coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { logDiagnostic } from '../diagnostics';

/** Sends the side chat's draft, with the answered questions before it as context. */
export async function handleSubmitBtwDraft(thread: CoworkBtwThread): Promise<void> {
  const { sessionId, draft, selectedTextSnippets, entries } = thread;
  const displayQuestion = normalizeCoworkBtwQuestion(draft);
  const composed = buildCoworkBtwComposerQuestion(displayQuestion, selectedTextSnippets);
  // Tested after composing, so a blank draft is still sent if its excerpts yield text.
  if (!composed) {
    showToast(t('coworkBtwEmptyQuestion'));
    return;
  }
  const question = buildCoworkBtwContextualQuestion(entries, composed);
  const runId = createCoworkBtwRunId();
  logDiagnostic(
    'debug',
    `submitted side-chat draft for session ${sessionId}; run is ${runId}; display characters=${displayQuestion.length}; request characters=${question.length}; selected excerpts=${selectedTextSnippets.length}; previous entries=${entries.length}`,
  );
  const wasTaken = await coworkService.submitBtw({ sessionId, runId, question, displayQuestion, selectedTextSnippets });
  // A request that was not taken leaves draft and excerpts in place for another try.
  if (!wasTaken) return;
  // What the user has typed meanwhile stays.
  store.dispatch(
    coworkSlice.actions.clearBtwComposerIfUnchanged({
      sessionId,
      expectedDraft: draft,
      expectedSelectedTextSnippetIds: selectedTextSnippets.map(({ id }) => id),
    }),
  );
}
