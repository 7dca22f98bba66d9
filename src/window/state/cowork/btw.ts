/*
 * Keeps at most one side conversation per session, in btwThreadsBySessionId, and limits both the
 * number of threads and the size of each. Opening a thread or appending an entry creates the
 * thread if the session is known; the other actions touch only a thread that exists. An entry is
 * found again by its runId when its result arrives. Size is checked only on settling, and the
 * number of threads on opening and settling.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import { normalizeCoworkSelectedTextSnippets } from '@shared/cowork/attachments/selectedText';
import {
  COWORK_BTW_EPHEMERAL_THREAD_LIMIT,
  COWORK_BTW_THREAD_CONTENT_MAX_CHARS,
  COWORK_BTW_THREAD_ENTRY_LIMIT,
} from '@shared/cowork/btw/limits';
import { CoworkBtwStatus } from '@shared/cowork/enums';
import type { CoworkBtwEntry, CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { stripNullChars } from '@shared/cowork/text';
import type { CoworkBtwThread } from './records';
import { findSummary } from './sessions';
import type { CoworkState } from './state';

/**
 * Only an entry in this status can be settled, and neither trimming nor pruning removes it.
 */
const isPending = (entry: CoworkBtwEntry) => entry.status === CoworkBtwStatus.Pending;

/** Side questions, asked beside the running conversation. */
export const btwActions = {
  openBtwThread(
    state: CoworkState,
    {
      payload,
    }: PayloadAction<{ sessionId: string; prefill?: string; selectedTextSnippets?: CoworkSelectedTextSnippet[] }>,
  ) {
    const thread = takeThread(state, payload.sessionId);
    if (!thread) return;
    thread.isOpen = true;
    // A missing or blank prefill falls back to the present draft, so reopening a thread does not
    // wipe typed text.
    thread.draft = stripNullChars(payload.prefill ?? '').trim() || thread.draft;
    if (payload.selectedTextSnippets) replaceSnippets(thread, payload.selectedTextSnippets);
    thread.updatedAt = Date.now();
    pruneThreads(state, payload.sessionId);
  },

  closeBtwThread(state: CoworkState, { payload }: PayloadAction<string>) {
    const thread = state.btwThreadsBySessionId[payload];
    if (thread) thread.isOpen = false;
  },

  setBtwDraft(state: CoworkState, { payload }: PayloadAction<{ sessionId: string; draft: string }>) {
    const thread = state.btwThreadsBySessionId[payload.sessionId];
    if (thread) thread.draft = payload.draft;
  },

  // Text typed since the caller read the draft survives: if "hello" is expected and the draft is
  // now "hello again", nothing is cleared.
  clearBtwDraftIfUnchanged(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; expectedDraft: string }>,
  ) {
    const thread = state.btwThreadsBySessionId[payload.sessionId];
    if (thread?.draft === payload.expectedDraft) thread.draft = '';
  },

  setBtwSelectedTextSnippets(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; snippets: CoworkSelectedTextSnippet[] }>,
  ) {
    const thread = state.btwThreadsBySessionId[payload.sessionId];
    if (thread && replaceSnippets(thread, payload.snippets)) thread.updatedAt = Date.now();
  },

  clearBtwComposerIfUnchanged(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; expectedDraft: string; expectedSelectedTextSnippetIds: string[] }>,
  ) {
    const thread = state.btwThreadsBySessionId[payload.sessionId];
    // A missing thread yields undefined, which differs from the expected string, so it leaves here
    // too.
    if (thread?.draft !== payload.expectedDraft) return;
    const ids = thread.selectedTextSnippets.map(snippet => snippet.id);
    // The order of the ids counts as well: a, b against b, a is a change, and then neither the
    // draft nor the snippets are cleared.
    if (JSON.stringify(ids) !== JSON.stringify(payload.expectedSelectedTextSnippetIds)) return;
    thread.draft = '';
    thread.selectedTextSnippets = [];
    thread.updatedAt = Date.now();
  },

  appendBtwEntry(state: CoworkState, { payload }: PayloadAction<CoworkBtwEntry>) {
    const thread = takeThread(state, payload.sessionId);
    if (!thread) return;
    // A repeated runId adds no second entry, but the thread is still opened and its time moved.
    if (!thread.entries.some(entry => entry.runId === payload.runId)) thread.entries.push(payload);
    thread.isOpen = true;
    thread.updatedAt = Date.now();
  },

  settleBtwEntry(state: CoworkState, { payload }: PayloadAction<CoworkBtwEntry>) {
    const thread = state.btwThreadsBySessionId[payload.sessionId];
    const entry = thread?.entries.find(({ runId }) => runId === payload.runId);
    // An entry settles once. Later results for the same run are ignored, and so is a payload that
    // is itself still pending.
    if (!thread || !entry || !isPending(entry) || isPending(payload)) return;
    const { status, answer, error, completedAt = Date.now() } = payload;
    // Only the outcome is copied; the question and its snippets stay as they were asked.
    Object.assign(entry, { status, answer, error, completedAt });
    thread.updatedAt = completedAt;
    // This must follow the assignment above, so that the length of the new answer counts towards
    // the size.
    trimEntries(thread);
    pruneThreads(state, payload.sessionId);
  },
};

/** Returns the thread of a known session and creates it when needed. */
function takeThread(state: CoworkState, sessionId: string): CoworkBtwThread | undefined {
  // A session counts as known if it is open or listed. Without this check, a late action could
  // create a thread for a deleted session.
  if (state.currentSession?.id !== sessionId && !findSummary(state, sessionId)) return undefined;
  const now = Date.now();
  state.btwThreadsBySessionId[sessionId] ??= {
    sessionId,
    isOpen: true,
    draft: '',
    selectedTextSnippets: [],
    entries: [],
    createdAt: now,
    updatedAt: now,
  };
  return state.btwThreadsBySessionId[sessionId];
}

/**
 * Tells whether the snippets were accepted. If normalizing fails, the thread keeps those it had.
 */
function replaceSnippets(thread: CoworkBtwThread, snippets: CoworkSelectedTextSnippet[]): boolean {
  const result = normalizeCoworkSelectedTextSnippets(snippets);
  if (result.success) thread.selectedTextSnippets = result.snippets;
  return result.success;
}

/** Drops the oldest entries until the thread is small enough, but never the newest or one that waits. */
function trimEntries(thread: CoworkBtwThread): void {
  const { entries } = thread;
  let size = entries.reduce((sum, entry) => sum + sizeOf(entry), 0);
  while (entries.length > COWORK_BTW_THREAD_ENTRY_LIMIT || size > COWORK_BTW_THREAD_CONTENT_MAX_CHARS) {
    // The slice leaves out the newest entry but starts at 0, so the index found also holds for the
    // full list.
    const oldest = entries.slice(0, -1).findIndex(entry => !isPending(entry));
    // With nothing left to drop, the thread may stay above its limits.
    if (oldest < 0) return;
    // The size is reduced before the splice, because afterwards the index points to another entry.
    size -= sizeOf(entries[oldest]!);
    entries.splice(oldest, 1);
  }
}

function sizeOf({ question, selectedTextSnippets = [], answer = '', error = '' }: CoworkBtwEntry): number {
  const snippets = selectedTextSnippets.reduce((sum, snippet) => sum + snippet.text.length, 0);
  return question.length + snippets + answer.length + error.length;
}

/**
 * The surplus is counted over all threads but taken from the removable ones, least recently
 * updated first. With a limit of 12 and 14 threads, up to two go; if the others are protected or
 * waiting, more than 12 remain.
 */
function pruneThreads(state: CoworkState, protectedSessionId: string): void {
  const threads = Object.values(state.btwThreadsBySessionId);
  const removable = threads
    .filter(thread => thread.sessionId !== protectedSessionId && !thread.entries.some(isPending))
    .sort((a, b) => a.updatedAt - b.updatedAt);
  const surplus = Math.max(0, threads.length - COWORK_BTW_EPHEMERAL_THREAD_LIMIT);
  for (const { sessionId } of removable.slice(0, surplus)) delete state.btwThreadsBySessionId[sessionId];
}
