export { Composer } from './Composer';
export type { ComposerHandle, ComposerProps, SubmitPrompt } from './types';
