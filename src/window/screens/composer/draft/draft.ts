import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import type { ModelThinkingLevel } from '@shared/providers';
import {
  CoworkCollaborationMode,
  type CoworkDraftAttachment,
  type CoworkState,
  coworkSlice,
} from '@window/state/cowork';
import { store } from '@window/state/store';

const actions = coworkSlice.actions;

/** What the composer holds under one draft key. */
export interface Draft {
  text: string;
  attachments: CoworkDraftAttachment[];
  snippets: CoworkSelectedTextSnippet[];
  annotations: BrowserAnnotationBatch[];
  mode: CoworkCollaborationMode;
  thinkingLevel?: ModelThinkingLevel;
}

export function readDraft(draftKey: string, cowork: CoworkState = store.getState().cowork): Draft {
  return {
    text: cowork.draftPrompts[draftKey] ?? '',
    attachments: cowork.draftAttachments[draftKey] ?? [],
    snippets: cowork.draftSelectedTextSnippets[draftKey] ?? [],
    // A page on which nothing was marked says nothing.
    annotations: (cowork.draftBrowserAnnotationBatches[draftKey] ?? []).filter(batch => batch.annotations.length > 0),
    mode: cowork.draftCollaborationModes[draftKey] ?? CoworkCollaborationMode.Default,
    thinkingLevel: cowork.draftThinkingLevels[draftKey],
  };
}

export const hasContent = ({ text, attachments, snippets, annotations }: Draft) =>
  text.trim() !== '' || attachments.length + snippets.length + annotations.length > 0;

export type DraftContent = Pick<Draft, 'text' | 'attachments' | 'snippets' | 'annotations'>;

export const EMPTY_CONTENT: DraftContent = { text: '', attachments: [], snippets: [], annotations: [] };

/** The mode and the thinking level stay. */
export function replaceContent(draftKey: string, content: DraftContent): void {
  const { text, attachments, snippets, annotations } = content;
  store.dispatch(actions.setDraftPrompt({ sessionId: draftKey, draft: text }));
  store.dispatch(actions.setDraftAttachments({ draftKey, attachments }));
  store.dispatch(actions.setDraftSelectedTextSnippets({ draftKey, snippets }));
  store.dispatch(actions.setDraftBrowserAnnotationBatches({ draftKey, batches: annotations }));
}

/** Removes the sent part from a draft and keeps what was added meanwhile. */
export function withoutSentContent(current: DraftContent, sent: DraftContent): DraftContent {
  const without = <Entry>(entries: Entry[], gone: Entry[]) => entries.filter(entry => !gone.includes(entry));
  return {
    text: withoutSent(current.text, sent.text),
    attachments: without(current.attachments, sent.attachments),
    snippets: without(current.snippets, sent.snippets),
    // By id, because a picture may have arrived meanwhile.
    annotations: current.annotations.filter(({ id }) => !sent.annotations.some(batch => batch.id === id)),
  };
}

/** Returns what the user typed while the text was being sent, by removing the sent text's beginning and end. */
export function withoutSent(current: string, sent: string): string {
  const limit = Math.min(current.length, sent.length);
  let start = 0;
  while (start < limit && current[start] === sent[start]) start += 1;
  let end = 0;
  while (end < limit - start && current.at(-1 - end) === sent.at(-1 - end)) end += 1;
  return current.slice(start, current.length - end);
}
