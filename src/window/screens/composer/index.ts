export { Composer } from './Composer';
export { resolveHomeFolder } from './draft/homeFolders';
export type { ComposerHandle, ComposerProps, SubmitPrompt } from './types';
