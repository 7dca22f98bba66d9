/*
 * Runs kit installs and removals for the page and exposes the running operation and the last error
 * as React state. Both go through carryOut, which reports the submission, awaits the service,
 * refreshes the installed kits on success and reports the outcome.
 */
import type { MarketplaceKit } from '@shared/kits/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import { kitService, reportKitAction } from '@window/services/kits';
import { store } from '@window/state/store';
import type { TextKey } from '@window/texts';
import { useState } from 'react';

export type KitOperation = 'install' | 'uninstall';

/**
 * Falls back to the id if the name is missing or resolves to an empty text.
 */
export const nameOf = ({ id, name }: MarketplaceKit) => (name && resolveLocalizedText(name)) || id;

/** Installs and removes kits, one at a time. A failure shows in the page's error line. */
export function useKitActions() {
  const [operating, setOperating] = useState<{ kitId: string; operation: KitOperation }>();
  const [error, setError] = useState<string>();

  /** Returns whether it was done. */
  const carryOut = async (
    operation: KitOperation,
    kit: MarketplaceKit,
    failure: TextKey,
    run: () => Promise<{ success: boolean; error?: string }>,
  ) => {
    // Reads the store afresh at each call, because an install changes the record between two
    // calls.
    const recordOf = () => store.getState().kit.installedKits[kit.id];
    const before = recordOf();
    setOperating({ kitId: kit.id, operation });
    setError(undefined);
    reportKitAction(`${operation}_submit`, kit, before);
    // A rejection becomes an ordinary failed answer, so both kinds of failure take the same branch
    // below.
    const answer = await run().catch(error => ({ success: false, error: String(error) }));
    if (answer.success) {
      await kitService.showInstalledKits();
      // After a removal the earlier record is reported, since the refreshed list is no longer
      // expected to hold the kit.
      const record = operation === 'install' ? recordOf() : before;
      reportKitAction(`${operation}_success`, kit, record, { result: 'success' });
    } else {
      console.error(`[KitsManager] ${operation} failed:`, answer.error);
      reportKitAction(`${operation}_failed`, kit, before, { result: 'failed', errorCode: `${operation}_failed` });
      const reason = answer.error && `: ${answer.error}`;
      setError(`${t(failure, { name: nameOf(kit) })}${reason ?? ''}`);
    }
    setOperating(undefined);
    return answer.success;
  };

  return {
    operating,
    error,
    install: (kit: MarketplaceKit) => carryOut('install', kit, 'kitInstallFailed', () => kitService.installKit(kit)),
    uninstall: (kit: MarketplaceKit) =>
      carryOut('uninstall', kit, 'kitUninstallFailed', () => kitService.uninstallKit(kit.id)),
  };
}
