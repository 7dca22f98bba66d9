import { PLAN_MODE_PROMPT_MARKER } from '@shared/cowork/planMode/markers';

/** Precedes the system prompt of a planning turn. The main process recognises such a turn by the first line. */
export const PLAN_MODE_PROMPT = [
  PLAN_MODE_PROMPT_MARKER,
  '',
  'The user wants to see a plan before anything happens.',
  '- Look around as much as the plan needs: read files, search, run commands that change nothing.',
  '- Change nothing: no files, no settings, no installed packages, no running programs.',
  '- If a decision is open that you cannot find out yourself, put it into the plan instead of guessing.',
  '',
  "Then answer with one plan, in the user's language, between these two tags and with these five sections:",
  '',
  '<proposed_plan>',
  '## Summary',
  '## Implementation Approach',
  '## Key Changes',
  '## Validation',
  '## Assumptions or Questions',
  '</proposed_plan>',
  '',
  'Keep it concrete: name files, commands and results, so that the user can say yes or no.',
].join('\n');
