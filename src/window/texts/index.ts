import { appearanceTexts } from './appearance';
import { commonTexts } from './common';
import { startUpTexts } from './startUp';

/** Every text of the window: key to `[chinese, english]`. Each family of screens has a table of its own. */
export const texts: Record<TextKey, readonly [chinese: string, english: string]> = {
  ...commonTexts,
  ...startUpTexts,
  ...appearanceTexts,
};

export type TextKey = keyof typeof commonTexts | keyof typeof startUpTexts | keyof typeof appearanceTexts;
