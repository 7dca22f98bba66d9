import { type ImageClickHandler, MarkdownContent, PlainText } from '@window/widgets/text';
import type { ReactNode } from 'react';

const IMAGE_LINE = /^\s*!\[[^\]]*\]\((?:<[^>]*>|[^()]*(?:\([^()]*\)[^()]*)*)\)\s*$/;

/** What people write is shown as they wrote it. Only lines that are an image are drawn as one. */
export function renderUserMessageParts(text: string, onImageClick?: ImageClickHandler): ReactNode[] {
  const parts: ReactNode[] = [];
  let buffer: string[] = [];
  const flush = () => {
    const passage = buffer.join('\n');
    buffer = [];
    if (passage.trim()) parts.push(<PlainText key={parts.length} text={passage} />);
  };
  for (const line of text.split('\n')) {
    if (!IMAGE_LINE.test(line)) {
      buffer.push(line);
      continue;
    }
    flush();
    parts.push(
      <MarkdownContent key={parts.length} content={line.trim()} spacing="compact" onImageClick={onImageClick} />,
    );
  }
  flush();
  return parts;
}
