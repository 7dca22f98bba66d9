/*
 * Gives the editor hook a div to live in and hands the view to the parent, with undefined as long
 * as there is none.
 */
import type { EditorView } from '@codemirror/view';
import { useEffect, useState } from 'react';
import { type CodeEditorOptions, useCodeEditorView } from './useCodeEditorView';

interface CodeEditorViewProps extends CodeEditorOptions {
  onViewReady(view: EditorView | undefined): void;
}

export function CodeEditorView({ onViewReady, ...options }: CodeEditorViewProps) {
  // State and not a ref, because the hook has to run again once the element exists.
  const [container, setContainer] = useState<HTMLElement | null>(null);
  const view = useCodeEditorView({ container, ...options });
  useEffect(() => onViewReady(view), [view, onViewReady]);
  return <div ref={setContainer} className="h-full overflow-hidden [&>.cm-editor]:h-full" />;
}
