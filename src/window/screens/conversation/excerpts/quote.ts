/*
 * Takes snippets of selected text into the draft of the open session or into a session's side
 * chat. Both ways read the excerpts already present from the store and pass them with the new one
 * to `quote`, which either returns the accepted list or reports the refusal through a callback and
 * a toast. Only an accepted list leads to a dispatch, followed by analytics and a diagnostic line.
 */
import { normalizeCoworkSelectedTextSnippets } from '@shared/cowork/attachments/selectedText';
import { selectedTextErrorKeys } from '@shared/cowork/attachments/selectedTextErrors';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { getLengthBucket } from '@window/services/analytics';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, raiseWindowEvent, showToast } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { reportConversationControl } from '../analytics';
import { logDiagnostic } from '../diagnostics';

const { addDraftSelectedTextSnippet, openBtwThread } = coworkSlice.actions;

/** Quotes an excerpt in the next message of the open session. */
export function addSelectedTextSnippetToDraft(snippet: CoworkSelectedTextSnippet): void {
  const { currentSession, draftSelectedTextSnippets } = store.getState().cowork;
  if (!currentSession) return;
  const draftKey = currentSession.id;
  // A session without quotes yet may have no entry, which counts as an empty list.
  const present = draftSelectedTextSnippets[draftKey] ?? [];
  const { sourceType } = snippet;
  const source = `source type is ${sourceType}, source is ${describeSource(snippet)}`;
  const quoted = quote(present, snippet, error => {
    reportConversationControl('selected_text_add_blocked', {
      sourceType,
      selectedTextLengthBucket: getLengthBucket(snippet.text.length),
      selectedSnippetCount: present.length,
      errorCode: error,
    });
    logDiagnostic(
      'debug',
      `rejected a selected text excerpt for session ${draftKey}; ${source}, and reason is ${error}`,
    );
  });
  if (!quoted) return;
  // The action gets just the new snippet. `quoted` serves here as the check beforehand and for the
  // counts below.
  store.dispatch(addDraftSelectedTextSnippet({ draftKey, snippet }));
  reportQuoted('selected_text_add_to_prompt', snippet, quoted);
  logDiagnostic(
    'debug',
    `added a selected text excerpt to the draft for session ${draftKey}; ${source}; ${quoted.length} excerpts now contain ${charsOf(quoted)} characters`,
  );
  raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
}

/** Opens the side chat with an excerpt. If it is open already, its other excerpts stay. */
export function askSelectedTextInSideChat(sessionId: string, snippet: CoworkSelectedTextSnippet): void {
  // Read before the dispatch, so `thread?.isOpen` in the log below still tells whether the chat
  // was open beforehand.
  const thread = store.getState().cowork.btwThreadsBySessionId[sessionId];
  // Excerpts of a closed thread are not carried over: with two present, an open chat submits three
  // to `quote`, a closed one just the new one.
  const present = thread?.isOpen ? thread.selectedTextSnippets : [];
  const quoted = quote(present, snippet, error =>
    logDiagnostic(
      'debug',
      `rejected selected assistant text for side chat in session ${sessionId}; source is ${snippet.sourceId}; reason=${error}`,
    ),
  );
  if (!quoted) return;
  // Unlike the draft action, this one gets the whole accepted list.
  store.dispatch(openBtwThread({ sessionId, selectedTextSnippets: quoted }));
  reportQuoted('selected_text_open_side_chat', snippet, quoted);
  logDiagnostic(
    'debug',
    `opened side chat from selected assistant text for session ${sessionId}; source is ${snippet.sourceId}; mode=${thread?.isOpen ? 'append' : 'replace'}; selected excerpts=${quoted.length}; characters=${charsOf(quoted)}`,
  );
}

/** Returns all excerpts with the new one, or tells the user why it cannot join them. */
function quote(
  present: CoworkSelectedTextSnippet[],
  snippet: CoworkSelectedTextSnippet,
  onRefused: (error: string) => void,
): CoworkSelectedTextSnippet[] | undefined {
  // The list is judged as a whole, so a snippet that is fine by itself can still be refused
  // because of those before it.
  const result = normalizeCoworkSelectedTextSnippets([...present, snippet]);
  if (result.success) return result.snippets;
  onRefused(result.error);
  showToast(t(selectedTextErrorKeys[result.error]));
  return undefined;
}

function reportQuoted(
  actionType: string,
  { sourceType, text }: CoworkSelectedTextSnippet,
  all: CoworkSelectedTextSnippet[],
): void {
  reportConversationControl(actionType, {
    sourceType,
    selectedTextLengthBucket: getLengthBucket(text.length),
    selectedSnippetCount: all.length,
    selectedTextTotalLengthBucket: getLengthBucket(charsOf(all)),
  });
}

/**
 * Counts UTF-16 units, as `length` does, so an emoji may count as two.
 */
const charsOf = (snippets: CoworkSelectedTextSnippet[]) => snippets.reduce((sum, { text }) => sum + text.length, 0);

/**
 * Takes the first that is not empty: a title of mere spaces trims to '' and gives way to the id.
 */
const describeSource = (snippet: CoworkSelectedTextSnippet) =>
  ('sourceTitle' in snippet && snippet.sourceTitle?.trim()) || snippet.sourceId || 'unknown source';
