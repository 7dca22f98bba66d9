import type { LanguageSupport } from '@codemirror/language';
import { unifiedMergeView } from '@codemirror/merge';
import { EditorState } from '@codemirror/state';
import { EditorView, lineNumbers } from '@codemirror/view';
import { useLayoutEffect, useRef } from 'react';
import { useIsDark } from '../../useIsDark';
import { baseTheme, themeFor } from './theme';

interface DiffViewProps {
  original: string;
  modified: string;
  langSupport?: LanguageSupport;
  wrap?: boolean;
}

/** Shows the new text with the removed lines in between. */
export default function DiffView({ original, modified, langSupport, wrap = false }: DiffViewProps) {
  const container = useRef<HTMLDivElement>(null);
  const isDark = useIsDark();
  // Before the page is painted: for a moment there would be nothing between the frame's edges.
  useLayoutEffect(() => {
    const view = new EditorView({
      parent: container.current!,
      doc: modified,
      extensions: [
        baseTheme,
        themeFor(isDark),
        EditorView.editable.of(false),
        EditorState.readOnly.of(true),
        lineNumbers(),
        wrap ? EditorView.lineWrapping : [],
        langSupport ?? [],
        unifiedMergeView({ original, mergeControls: false, gutter: true, highlightChanges: true }),
      ],
    });
    return () => view.destroy();
  }, [original, modified, langSupport, isDark, wrap]);
  return <div ref={container} />;
}
