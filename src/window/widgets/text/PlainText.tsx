/*
 * Draws a string with its line breaks and blanks kept, but starts with a folded preview when the
 * text counts as large, until the reader expands it.
 */
import { useState } from 'react';
import { FoldedText } from './FoldedText';
import { shouldUseLargeMarkdownPreview } from './largeText';

/** A text without any markup, as it was written. */
export function PlainText({ text }: { text: string }) {
  const [isExpanded, setExpanded] = useState(false);
  if (!isExpanded && shouldUseLargeMarkdownPreview(text)) {
    return <FoldedText content={text} onExpand={() => setExpanded(true)} />;
  }
  return <div className="[overflow-wrap:anywhere] whitespace-pre-wrap">{text}</div>;
}
