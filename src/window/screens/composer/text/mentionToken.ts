import { MediaMentionLabelPrefix } from '@window/services/cowork/payload';

const TOKEN_BEFORE_CARET = new RegExp(`@(?:${Object.values(MediaMentionLabelPrefix).join('|')})\\d+ ?$`);

/** Returns where a mention that ends at the caret begins, so that Backspace can remove it as a whole. */
export function findMentionBefore(text: string, caret: number): number | undefined {
  return TOKEN_BEFORE_CARET.exec(text.slice(0, caret))?.index;
}
