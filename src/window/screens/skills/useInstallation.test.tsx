// @vitest-environment happy-dom
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { useInstallation } from './useInstallation';

/**
 * The cast allows an entry with just these four fields. Its name equals its id, so the expected
 * messages can name an entry by id.
 */
const entry = (id: string) =>
  ({ id, name: id, url: `https://a.example.com/${id}`, tags: [] }) as unknown as MarketplaceSkill;

const setError = vi.fn();
let installation: ReturnType<typeof useInstallation>;
/**
 * Hands the hook's return value out at each render. Read `installation` anew after each `act`: an
 * object taken earlier still holds the state and functions of its own render.
 */
function View() {
  installation = useInstallation('installed', setError);
  return null;
}

test('upgrading all goes on after a failure, names what failed, and ends where the user has to decide', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  i18nService.setLanguage('en', { persist: false });
  // There is no answer for 'last', because the review that 'risky' opens has to end the run before
  // 'last' is asked for.
  const answers: Record<string, object> = {
    broken: { success: false, error: 'Disk full.' },
    fine: { success: true },
    risky: { success: true, pendingInstallId: 'p', auditReport: { riskLevel: 'high', findings: [] } },
  };
  const bridge = installTestBridge({
    'log:fromRenderer': () => undefined,
    'skills:upgrade': (id: string) => answers[id],
    'skills:confirmInstall': () => ({ success: false, error: 'No pending install found' }),
  });
  const upgraded = () => bridge.calls.filter(({ channel }) => channel === 'skills:upgrade').map(({ args }) => args[0]);
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<View />));
  await act(async () => installation.upgradeAll(['broken', 'fine', 'risky', 'last'].map(entry)));
  expect(upgraded()).toEqual(['broken', 'fine', 'risky']);
  // The run first calls `setError` with nothing to clear the old text, so the last call is the one
  // that counts.
  expect(setError).toHaveBeenLastCalledWith('Not updated: broken. Disk full.');
  expect(installation).toMatchObject({ upgrade: undefined, review: { pendingInstallId: 'p' } });

  // The bridge refuses the confirmation. The error must be shown, and the review must close all
  // the same.
  await act(async () => installation.decide('install'));
  expect(setError).toHaveBeenLastCalledWith('No pending install found');
  expect(installation.review).toBeUndefined();
  await act(async () => root.unmount());
});
