import { hasText } from '@shared/cowork/text';

/** The text for the next turn, and the one that goes into the running turn. */
export interface Texts {
  draft: string;
  steer: string;
}

/** From now on the composer's text goes into the running turn. */
export const openSteerInput = ({ draft, steer }: Texts): Texts => ({
  draft: '',
  steer: [steer, draft].filter(hasText).join('\n\n'),
});

/** Unsent steering text becomes the next message. If there already is one, it is kept for the next running turn. */
export const closeSteerInput = (texts: Texts): Texts =>
  hasText(texts.draft) || !hasText(texts.steer) ? texts : { draft: texts.steer, steer: '' };
