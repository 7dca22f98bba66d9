/*
 * Checks what a task's last error becomes in English: runtime codes with and without a detail,
 * errors of a provider, a text that has no explanation, and null.
 */
import { setLanguage } from '@main/ground/i18n';
import { CronFailure, GENERIC_LLM_REQUEST_FAILED, RunObstacle } from '@shared/runtime';
import type { TaskState } from '@shared/scheduledTasks/records';
import { afterEach, expect, test } from 'vitest';
import { shownState } from './reasons';

// The language outlives a single case, so it is set back after each.
afterEach(() => setLanguage('zh'));

test.each([
  [CronFailure.Stopped, 'Stopped by you'],
  [`${CronFailure.AgentGone} ops`, 'The agent of this task was deleted or disabled: ops'],
  [RunObstacle.NoModel, 'No model is configured. Choose one in the settings.'],
  ['model not found: test/gone', /^The provider does not have this model\..* \(model not found: test\/gone\)$/],
  ['401 Wrong key', /^The API key is invalid.* \(401 Wrong key\)$/],
  [GENERIC_LLM_REQUEST_FAILED, GENERIC_LLM_REQUEST_FAILED],
  [null, null],
])('tells %j as %s', (lastError, shown) => {
  setLanguage('en');
  const state = shownState({ lastError } as TaskState);
  // A pattern is matched, while strings and null are compared exactly. The second check is needed
  // because typeof null is 'object' too.
  expect(state.lastError).toEqual(typeof shown === 'object' && shown ? expect.stringMatching(shown) : shown);
});
