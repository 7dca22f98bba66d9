/*
 * Checks the plain helpers behind the cowork view with literal inputs: the notices about a missing
 * model, the engine phases that allow a turn or count as failed, and the messages of a refused
 * repair. No component is mounted.
 */
import { resolveOpenClawRepairMessage } from '@window/services/engine/repair';
import { hasEngineFailed, isEngineReadyForSession } from '@window/services/engine/status';
import { expect, test } from 'vitest';
import { buildApiConfigNotice, getAccountNotice } from './apiConfigNotice';

// The leading space in the second row shows that the error is trimmed for matching, and the last
// row that an unknown error is passed on untrimmed.
test.each([
  [undefined, undefined],
  [' No enabled provider found for model: m', undefined],
  ['No available model configured in enabled providers.', undefined],
  ['The key is gone. ', 'The key is gone. '],
])('the settings say what is wrong with the model only if it is news: %s', (error, noticeExtra) => {
  expect(buildApiConfigNotice(error).noticeExtra).toBe(noticeExtra);
});

// The second row shows that loading is tested before the sign-in, so a signed-out state does not
// decide there.
test.each([
  [false, false, false, 'unauthenticated', undefined],
  [true, true, false, 'unauthenticated', 'modelsReturnWithAccount'],
  [true, false, false, 'unauthenticated', 'modelsComeWithAccount'],
  [true, false, true, 'temporarily_unavailable', 'modelsReturnWithAccount'],
  [true, false, true, 'authenticated', undefined],
] as const)(
  'with an account service (%s), loading (%s), signed in (%s) and "%s", a missing model is explained by %s',
  (hasService, isLoading, isLoggedIn, sessionStatus, notice) => {
    const service = hasService ? { api: 'https://a.example', portal: 'https://a.example' } : null;
    expect(getAccountNotice({ service, isLoading, isLoggedIn, sessionStatus })).toBe(notice);
  },
);

// The error phase belongs to both lists: a turn may be tried while the failure is also shown.
test('an engine that can be started for a turn is ready for it, and one that only the user can help is shown', () => {
  const phases = ['not_installed', 'installing', 'starting', 'ready', 'running', 'error'] as const;
  const ready = phases.filter(phase => isEngineReadyForSession({ phase } as never));
  expect(ready).toEqual(['ready', 'running', 'error']);
  expect(phases.filter(phase => hasEngineFailed({ phase } as never))).toEqual(['not_installed', 'error']);
});

test('a repair that was refused says when to try again', () => {
  const texts = [
    { errorCode: 'busy' },
    { errorCode: 'config_apply_pending' },
    { error: ' ' },
    { error: ' disk full ' },
  ] as const;
  expect(new Set(texts.map(resolveOpenClawRepairMessage)).size).toBe(4);
  expect(resolveOpenClawRepairMessage(texts[3])).toBe('disk full');
});
