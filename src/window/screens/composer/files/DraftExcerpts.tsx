/*
 * Shows the selected text snippets of a draft in a badge, from which they can be removed singly or
 * all at once. The store holds the list, so a removal comes back as new props for the badge.
 */
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { SelectedTextSnippetBadge } from '@window/widgets';

const { clearDraftSelectedTextSnippets, removeDraftSelectedTextSnippet } = coworkSlice.actions;
/**
 * Must stay the same object, since useAppSelector compares results by reference.
 */
const NONE: CoworkSelectedTextSnippet[] = [];

/** The excerpts that the next message quotes. */
export function DraftExcerpts({ draftKey }: { draftKey: string }) {
  const dispatch = useAppDispatch();
  const snippets = useAppSelector(({ cowork }) => cowork.draftSelectedTextSnippets[draftKey] ?? NONE);
  // Removing the last snippet makes the badge disappear as well.
  if (snippets.length === 0) return null;
  return (
    <div className="px-3 pt-3">
      <SelectedTextSnippetBadge
        snippets={snippets}
        align="left"
        onClear={() => dispatch(clearDraftSelectedTextSnippets(draftKey))}
        onRemove={snippetId => dispatch(removeDraftSelectedTextSnippet({ draftKey, snippetId }))}
      />
    </div>
  );
}
