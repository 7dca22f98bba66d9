import { hasText } from '@shared/cowork/text';

/** The text for the next turn, and the one that goes into the running turn. */
export interface Texts {
  draft: string;
  steer: string;
}

/** What stands in the composer is meant for the running turn from now on. */
export const openSteerInput = ({ draft, steer }: Texts): Texts => ({
  draft: '',
  steer: [steer, draft].filter(hasText).join('\n\n'),
});

/** Unsent text becomes the next message, unless there is one already: then it waits for the next running turn. */
export const closeSteerInput = (texts: Texts): Texts =>
  hasText(texts.draft) || !hasText(texts.steer) ? texts : { draft: texts.steer, steer: '' };
