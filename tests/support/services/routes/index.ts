import { accountService } from './accountService';
import { models } from './models';

/** All remote services, under the names by which tests reach them. */
export const SUBJECTS = {
  account: accountService,
  models,
};
