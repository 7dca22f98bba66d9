/*
 * Creates a CodeMirror view when the container appears and destroys it when the container changes
 * or goes. The first contents come from the newest drawing; after that, one effect each brings a
 * change of theme, wrapping, language or text into the standing view. Selection, folding and an
 * open search thus outlive such changes.
 */
import { defaultKeymap } from '@codemirror/commands';
import { bracketMatching, type LanguageSupport } from '@codemirror/language';
import { search, searchKeymap } from '@codemirror/search';
import { Compartment, EditorState, type Extension } from '@codemirror/state';
import { drawSelection, EditorView, keymap, lineNumbers } from '@codemirror/view';
import { useEffect, useRef, useState } from 'react';
import { buildSearchPanel } from './searchPanel';
import { baseTheme, themeFor } from './theme';

export interface ReadOnlyEditorOptions {
  doc: string;
  isDark: boolean;
  wrap: boolean;
  langSupport?: LanguageSupport;
}

/**
 * An editor to read in, for as long as its container stands. What changes is changed in place, but for the extensions:
 * they are those of the first drawing.
 */
export function useReadOnlyEditor({
  container,
  doc,
  isDark,
  wrap,
  langSupport,
  extensions = [],
}: ReadOnlyEditorOptions & { container: HTMLElement | null; extensions?: Extension }): EditorView | undefined {
  const [view, setView] = useState<EditorView>();
  // Made once and kept, because reconfigure reaches only the very compartment that the editor was
  // created with.
  const [slots] = useState(() => ({ theme: new Compartment(), wrap: new Compartment(), language: new Compartment() }));
  const contents: Record<keyof typeof slots, Extension> = {
    theme: themeFor(isDark),
    wrap: wrap ? EditorView.lineWrapping : [],
    language: langSupport ?? [],
  };
  const latest = useRef({ doc, contents, extensions });
  // Read by the creating effect without being among its dependencies; as dependencies they would
  // build a new editor for each change of wrapping or text.
  latest.current = { doc, contents, extensions };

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
        bracketMatching(),
        drawSelection(),
        search({ top: true, createPanel: buildSearchPanel }),
        keymap.of([...defaultKeymap, ...searchKeymap]),
        latest.current.extensions,
        ...Object.entries(slots).map(([name, slot]) => slot.of(latest.current.contents[name as keyof typeof slots])),
      ],
    });
    // Causes another drawing, after which the effects below have a view to work on.
    setView(created);
    return () => {
      created.destroy();
      // Keeps the effects and the owner from using a destroyed view.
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
    // A new editor already has the text, and replacing it with itself would disturb the selection
    // for nothing.
    if (!view || view.state.doc.toString() === doc) return;
    view.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: doc } });
  }, [view, doc]);

  return view;
}
