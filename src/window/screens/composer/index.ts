export { Composer } from './Composer';
export { carryOutPlan } from './draft/planMode';
export type { ComposerHandle, ComposerProps, SubmitPrompt } from './types';
