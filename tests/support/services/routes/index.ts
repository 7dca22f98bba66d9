import { accountService } from './accountService';
import { codingPlan } from './codingPlan';
import { github } from './github';
import { minimax } from './minimax';
import { models } from './models';
import { openai } from './openai';
import { xai } from './xai';

/** All remote services, under the names by which tests reach them. */
export const SUBJECTS = {
  account: accountService,
  codingPlan,
  models,
  github,
  minimax,
  openai,
  xai,
};
