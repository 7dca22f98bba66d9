/*
 * Gathers lines in a buffer, which an image line or the end of the text turns into one plain
 * passage.
 */
import { type ImageClickHandler, MarkdownContent, PlainText } from '@window/widgets/text';
import type { ReactNode } from 'react';

/**
 * The image has to fill the line. Its target may stand in angle brackets or contain one level of
 * parentheses, as in ![a](x(1).png).
 */
const IMAGE_LINE = /^\s*!\[[^\]]*\]\((?:<[^>]*>|[^()]*(?:\([^()]*\)[^()]*)*)\)\s*$/;

/** The user's text is shown without formatting, except for lines that contain an image. */
export function renderUserMessageParts(text: string, onImageClick?: ImageClickHandler): ReactNode[] {
  const parts: ReactNode[] = [];
  let buffer: string[] = [];
  const flush = () => {
    const passage = buffer.join('\n');
    buffer = [];
    // Blank passages between images are dropped.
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
