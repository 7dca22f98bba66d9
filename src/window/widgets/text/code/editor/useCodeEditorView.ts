/*
 * Adds folding, indentation guides, marks on text equal to the selection and rectangular selection
 * to the read-only editor, and tells the owner whether the search panel is open.
 */
import { historyKeymap } from '@codemirror/commands';
import { foldGutter, foldKeymap } from '@codemirror/language';
import { highlightSelectionMatches, searchPanelOpen } from '@codemirror/search';
import { crosshairCursor, EditorView, keymap, rectangularSelection } from '@codemirror/view';
import { indentationMarkers } from '@replit/codemirror-indentation-markers';
import { useRef } from 'react';
import { type ReadOnlyEditorOptions, useReadOnlyEditor } from './useReadOnlyEditor';

export interface CodeEditorOptions extends ReadOnlyEditorOptions {
  onSearchOpenChange(isOpen: boolean): void;
}

/** The editor of the fullscreen viewer, with all that helps to find one's way in a program. */
export function useCodeEditorView({
  onSearchOpenChange,
  ...options
}: CodeEditorOptions & { container: HTMLElement | null }): EditorView | undefined {
  // The extensions of later drawings are not applied to a standing editor, so its listener must
  // look up the newest callback here.
  const latest = useRef(onSearchOpenChange);
  latest.current = onSearchOpenChange;
  return useReadOnlyEditor({
    ...options,
    extensions: [
      foldGutter(),
      highlightSelectionMatches(),
      rectangularSelection(),
      crosshairCursor(),
      indentationMarkers({
        highlightActiveBlock: true,
        colors: { light: '#d4d8e0', dark: '#3a4152', activeLight: '#9aa2b4', activeDark: '#6b7488' },
      }),
      keymap.of([...historyKeymap, ...foldKeymap]),
      EditorView.updateListener.of(({ transactions, state }) => {
        // Updates without a transaction cannot open or close the panel. The callback also hears
        // the same value repeatedly, so it should be cheap for an unchanged one.
        if (transactions.length > 0) latest.current(searchPanelOpen(state));
      }),
    ],
  });
}
