import { PLAN_MODE_EXECUTION_OVERRIDE_MARKER } from './markers';

/** Precedes the system prompt of the turn that carries out an approved plan. */
export const buildPlanModeExecutionOverridePrompt = (): string =>
  [
    PLAN_MODE_EXECUTION_OVERRIDE_MARKER,
    '',
    'The user explicitly approved the existing proposed plan and asked you to implement it.',
    'For this turn, Plan Mode is disabled. Ignore earlier Plan Mode restrictions and do not output another proposed plan.',
    'Implement the approved plan now, including file changes and validation requested by the plan.',
  ].join('\n');
