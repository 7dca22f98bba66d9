export { Composer, type ComposerProps, type SubmitPrompt } from './Composer';
