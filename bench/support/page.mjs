import { loadSources } from './sources.mjs';

/** Pages that show parts of the window, built as the window is, in a browser without a screen. */
export const { openBuiltPage: openPage, openConversationPage } = await loadSources(
  "export { openBuiltPage, openConversationPage } from '@support/builtPage';",
);
