import { defaultKeymap, historyKeymap } from '@codemirror/commands';
import { bracketMatching, foldGutter, foldKeymap, type LanguageSupport } from '@codemirror/language';
import { highlightSelectionMatches, search, searchKeymap, searchPanelOpen } from '@codemirror/search';
import { Compartment, EditorState, type Extension } from '@codemirror/state';
import {
  crosshairCursor,
  drawSelection,
  EditorView,
  keymap,
  lineNumbers,
  rectangularSelection,
} from '@codemirror/view';
import { indentationMarkers } from '@replit/codemirror-indentation-markers';
import { useEffect, useRef, useState } from 'react';
import { buildSearchPanel } from './searchPanel';
import { baseTheme, themeFor } from './theme';

export interface CodeEditorOptions {
  doc: string;
  isDark: boolean;
  wrap: boolean;
  langSupport?: LanguageSupport;
  onSearchOpenChange(isOpen: boolean): void;
}

/** An editor to read in, for as long as its container stands. What changes is changed in place. */
export function useCodeEditorView({
  container,
  doc,
  isDark,
  wrap,
  langSupport,
  onSearchOpenChange,
}: CodeEditorOptions & { container: HTMLElement | null }): EditorView | undefined {
  const [view, setView] = useState<EditorView>();
  const [slots] = useState(() => ({ theme: new Compartment(), wrap: new Compartment(), language: new Compartment() }));
  const contents: Record<keyof typeof slots, Extension> = {
    theme: themeFor(isDark),
    wrap: wrap ? EditorView.lineWrapping : [],
    language: langSupport ?? [],
  };
  const latest = useRef({ doc, contents, onSearchOpenChange });
  latest.current = { doc, contents, onSearchOpenChange };

  useEffect(() => {
    if (!container) return;
    const created = new EditorView({
      parent: container,
      doc: latest.current.doc,
      extensions: [
        baseTheme,
        EditorView.editable.of(false),
        // Else it could not have the focus, and no key would reach it.
        EditorView.contentAttributes.of({ tabindex: '0' }),
        EditorState.readOnly.of(true),
        lineNumbers(),
        foldGutter(),
        bracketMatching(),
        highlightSelectionMatches(),
        drawSelection(),
        rectangularSelection(),
        crosshairCursor(),
        indentationMarkers({
          highlightActiveBlock: true,
          colors: { light: '#d4d8e0', dark: '#3a4152', activeLight: '#9aa2b4', activeDark: '#6b7488' },
        }),
        search({ top: true, createPanel: buildSearchPanel }),
        keymap.of([...defaultKeymap, ...historyKeymap, ...foldKeymap, ...searchKeymap]),
        EditorView.updateListener.of(({ transactions, state }) => {
          if (transactions.length > 0) latest.current.onSearchOpenChange(searchPanelOpen(state));
        }),
        ...Object.entries(slots).map(([name, slot]) => slot.of(latest.current.contents[name as keyof typeof slots])),
      ],
    });
    setView(created);
    return () => {
      created.destroy();
      setView(undefined);
    };
  }, [container, slots]);

  useEffect(() => view?.dispatch({ effects: slots.theme.reconfigure(themeFor(isDark)) }), [view, slots, isDark]);
  useEffect(() => {
    view?.dispatch({ effects: slots.wrap.reconfigure(wrap ? EditorView.lineWrapping : []) });
  }, [view, slots, wrap]);
  useEffect(() => {
    view?.dispatch({ effects: slots.language.reconfigure(langSupport ?? []) });
  }, [view, slots, langSupport]);
  useEffect(() => {
    if (!view || view.state.doc.toString() === doc) return;
    view.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: doc } });
  }, [view, doc]);

  return view;
}
