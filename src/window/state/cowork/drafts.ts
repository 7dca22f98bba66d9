/*
 * Stores the parts of an unsent message, each in its own record under the same draft key. Setters
 * replace a whole value, while the add, upsert and remove actions work on one element of a list.
 * Snippets and annotation batches lose their key when set to an empty list or when their last
 * element is removed; attachments, kit ids and skill ids keep an empty list if one is set.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import type { ModelThinkingLevel } from '@shared/providers';
import type { CoworkCollaborationMode, CoworkDraftAttachment } from './records';
import type { CoworkState } from './state';

/**
 * Payloads of this form name the key draftKey; the prompt's payload calls it sessionId, and the
 * clear actions take the bare key.
 */
type OfDraft<Fields> = PayloadAction<{ draftKey: string } & Fields>;

/** What the composer holds for each session, and for the next new task. */
export const draftActions = {
  setDraftPrompt(state: CoworkState, { payload }: PayloadAction<{ sessionId: string; draft: string }>) {
    // An emptied draft is stored as an empty string, not deleted. The key therefore still counts
    // as present when restoreTexts merges kept drafts, and the old text does not return.
    state.draftPrompts[payload.sessionId] = payload.draft;
  },

  setDraftAttachments(state: CoworkState, { payload }: OfDraft<{ attachments: CoworkDraftAttachment[] }>) {
    state.draftAttachments[payload.draftKey] = payload.attachments;
  },

  /** A file that the draft already holds is not added again. */
  addDraftAttachment(state: CoworkState, { payload }: OfDraft<{ attachment: CoworkDraftAttachment }>) {
    const attachments = state.draftAttachments[payload.draftKey] ?? [];
    // The path alone decides, so an attachment with the same path and other details does not
    // update the one held.
    if (attachments.some(({ path }) => path === payload.attachment.path)) return;
    state.draftAttachments[payload.draftKey] = [...attachments, payload.attachment];
  },

  clearDraftAttachments(state: CoworkState, { payload }: PayloadAction<string>) {
    delete state.draftAttachments[payload];
  },

  setDraftSelectedTextSnippets(state: CoworkState, { payload }: OfDraft<{ snippets: CoworkSelectedTextSnippet[] }>) {
    setList(state.draftSelectedTextSnippets, payload.draftKey, payload.snippets);
  },

  addDraftSelectedTextSnippet(state: CoworkState, { payload }: OfDraft<{ snippet: CoworkSelectedTextSnippet }>) {
    const snippets = state.draftSelectedTextSnippets[payload.draftKey] ?? [];
    // There is no check for duplicates here; adding a snippet twice lists it twice.
    state.draftSelectedTextSnippets[payload.draftKey] = [...snippets, payload.snippet];
  },

  removeDraftSelectedTextSnippet(state: CoworkState, { payload }: OfDraft<{ snippetId: string }>) {
    dropFromList(state.draftSelectedTextSnippets, payload.draftKey, payload.snippetId);
  },

  clearDraftSelectedTextSnippets(state: CoworkState, { payload }: PayloadAction<string>) {
    delete state.draftSelectedTextSnippets[payload];
  },

  setDraftBrowserAnnotationBatches(state: CoworkState, { payload }: OfDraft<{ batches: BrowserAnnotationBatch[] }>) {
    setList(state.draftBrowserAnnotationBatches, payload.draftKey, payload.batches);
  },

  upsertDraftBrowserAnnotationBatch(state: CoworkState, { payload }: OfDraft<{ batch: BrowserAnnotationBatch }>) {
    const batches = [...(state.draftBrowserAnnotationBatches[payload.draftKey] ?? [])];
    const position = batches.findIndex(batch => batch.id === payload.batch.id);
    // A known batch is replaced where it stands. For b1, b2, a new b1 goes to position 0; b3 is
    // not found, so the splice starts at 2, removes nothing and appends.
    batches.splice(position < 0 ? batches.length : position, 1, payload.batch);
    state.draftBrowserAnnotationBatches[payload.draftKey] = batches;
  },

  removeDraftBrowserAnnotationBatch(state: CoworkState, { payload }: OfDraft<{ batchId: string }>) {
    dropFromList(state.draftBrowserAnnotationBatches, payload.draftKey, payload.batchId);
  },

  clearDraftBrowserAnnotationBatches(state: CoworkState, { payload }: PayloadAction<string>) {
    delete state.draftBrowserAnnotationBatches[payload];
  },

  setDraftKitIds(state: CoworkState, { payload }: OfDraft<{ kitIds: string[] }>) {
    state.draftKitIds[payload.draftKey] = payload.kitIds;
  },

  setDraftSkillIds(state: CoworkState, { payload }: OfDraft<{ skillIds: string[] }>) {
    state.draftSkillIds[payload.draftKey] = payload.skillIds;
  },

  setDraftCollaborationMode(state: CoworkState, { payload }: OfDraft<{ mode: CoworkCollaborationMode }>) {
    state.draftCollaborationModes[payload.draftKey] = payload.mode;
  },

  setDraftThinkingLevel(state: CoworkState, { payload }: OfDraft<{ level: ModelThinkingLevel }>) {
    state.draftThinkingLevels[payload.draftKey] = payload.level;
  },
};

type Lists<Entry> = Record<string, Entry[]>;

/**
 * Removes the key for an empty list, so a reader has to expect undefined rather than an empty
 * array.
 */
function setList<Entry>(lists: Lists<Entry>, key: string, entries: Entry[]): void {
  if (entries.length) lists[key] = entries;
  else delete lists[key];
}

/**
 * A missing key counts as an empty list, so removing from it does nothing and creates no entry.
 */
function dropFromList<Entry extends { id: string }>(lists: Lists<Entry>, key: string, id: string): void {
  setList(lists, key, lists[key]?.filter(entry => entry.id !== id) ?? []);
}
