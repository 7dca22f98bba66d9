/*
 * Lists the kits of the catalogue and the installed ones in two tabs, and guides the user through
 * trying, installing and uninstalling them. The kits come from the store and the operations from
 * useKitActions; local state holds just the tab, the loading flag and the kit that each dialog is
 * about. A chosen prompt goes straight to the owner if its kit is installed, and otherwise through
 * a confirmation that installs the kit first. Uninstalling also waits for a confirmation.
 */
import type { MarketplaceKit } from '@shared/kits/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import { kitService, reportKitAction } from '@window/services/kits';
import { useAppSelector } from '@window/state/store';
import { Button, ConfirmDialog, TabList, useFocusSuccessor } from '@window/widgets';
import { Tabs } from 'radix-ui';
import { useEffect, useRef, useState } from 'react';
import { KitCard } from './KitCard';
import { KitDetail } from './KitDetail';
import { nameOf, useKitActions } from './useKitActions';

type KitTab = 'marketplace' | 'installed';

interface KitsManagerProps {
  /**
   * Called only for a kit that is already installed or whose installation has just succeeded.
   */
  onTryAsking(prompt: string, kitId: string): void;
  onUseKit(kitId: string): void;
}

export function KitsManager({ onTryAsking, onUseKit }: KitsManagerProps) {
  const { marketplaceKits, installedKits } = useAppSelector(({ kit }) => kit);
  const { operating, error, install, uninstall } = useKitActions();
  const [tab, setTab] = useState<KitTab>('marketplace');
  // Starts as true so that the message about an empty catalogue does not flash up before the first
  // load.
  const [isLoading, setIsLoading] = useState(true);
  const [selected, setSelected] = useState<MarketplaceKit>();
  const [pendingUninstall, setPendingUninstall] = useState<MarketplaceKit>();
  /** A prompt of a kit that has to be installed first. */
  const [installPrompt, setInstallPrompt] = useState<{ kit: MarketplaceKit; text: string }>();

  // Runs on mounting and again from the retry button. The flag is cleared whether loading succeeds
  // or fails, since the empty page with its retry button would otherwise never appear.
  const load = () => {
    setIsLoading(true);
    void kitService.showKits().finally(() => setIsLoading(false));
  };
  useEffect(load, []);

  // An installed kit stays removable after it has left the catalogue.
  const installed = Object.values(installedKits).map(
    ({ id, version }): MarketplaceKit => marketplaceKits.find(kit => kit.id === id) ?? { id, version },
  );
  // The page has a tabIndex of -1, so it can hold the focus itself without being a stop for the
  // Tab key.
  const pageRef = useRef<HTMLDivElement>(null);
  // An uninstalled kit takes the focus with it.
  useFocusSuccessor(pageRef, [installed.length, pendingUninstall]);
  const shown = tab === 'marketplace' ? marketplaceKits : installed;

  const tryAsking = (kit: MarketplaceKit, text: string) => {
    // Needed for the report alone. The dialog hands over resolved text, so each prompt is resolved
    // again for the comparison. The index is undefined for a kit without prompts.
    const tryAskingIndex = kit.tryAsking?.findIndex(prompt => resolveLocalizedText(prompt) === text);
    const isInstalled = kit.id in installedKits;
    reportKitAction(isInstalled ? 'try_asking' : 'install_prompt_open', kit, installedKits[kit.id], { tryAskingIndex });
    // The detail dialog stays open under the confirmation, so cancelling leads back to it. For an
    // installed kit it is closed before the prompt is handed over.
    if (!isInstalled) return setInstallPrompt({ kit, text });
    setSelected(undefined);
    onTryAsking(text, kit.id);
  };
  // Closes both dialogs before installing, so that the card's spinner and a possible error on the
  // page can be seen.
  const installAndTry = async ({ kit, text }: { kit: MarketplaceKit; text: string }) => {
    setInstallPrompt(undefined);
    setSelected(undefined);
    reportKitAction('install_and_try_submit', kit);
    // After a failed installation the prompt is not passed on, as its kit would be missing.
    if (await install(kit)) onTryAsking(text, kit.id);
  };
  // The dialog stays open until the operation has ended. A second confirmation in the meantime is
  // ignored, and so is one given while another kit is being processed.
  const confirmUninstall = async (kit: MarketplaceKit) => {
    if (operating) return;
    await uninstall(kit);
    setPendingUninstall(undefined);
  };
  // Ignored during an operation: the dialog would vanish and a cancellation would be reported
  // although the uninstalling goes on.
  const cancelUninstall = (kit: MarketplaceKit) => {
    if (operating) return;
    reportKitAction('uninstall_confirm_cancel', kit, installedKits[kit.id]);
    setPendingUninstall(undefined);
  };

  // The single panel takes the current tab as its value, so it is always the active one and merely
  // its list changes. Kits that are already known stay visible while loading; the empty message
  // needs both an empty list and a finished load.
  return (
    <Tabs.Root
      value={tab}
      onValueChange={value => setTab(value as KitTab)}
      ref={pageRef}
      tabIndex={-1}
      className="mx-auto flex max-w-5xl flex-col gap-4 px-6 py-5 outline-none"
    >
      <p className="flex min-h-8 items-center text-text-secondary">{t('kitsIntro')}</p>
      <TabList
        label={t('kits')}
        tabs={[
          { value: 'marketplace', label: t('kitTabMarketplace') },
          { value: 'installed', label: t('kitTabInstalled') },
        ]}
        className="border-b"
      />
      {error && (
        <p role="alert" className="text-danger wrap-anywhere">
          {error}
        </p>
      )}
      <Tabs.Content value={tab} tabIndex={-1}>
        {shown.length === 0 && !isLoading && (
          <div className="flex flex-col items-center gap-3 py-14 text-text-muted">
            <p>{t(tab === 'marketplace' ? 'kitsUnavailable' : 'kitsEmpty')}</p>
            {tab === 'marketplace' && <Button onClick={load}>{t('tryAgain')}</Button>}
          </div>
        )}
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(24rem,100%),1fr))] gap-3">
          {shown.map(kit => (
            <KitCard
              key={kit.id}
              kit={kit}
              installedKits={installedKits}
              showsInstalled={tab === 'marketplace'}
              operation={operating?.kitId === kit.id ? operating.operation : undefined}
              onOpen={() => setSelected(kit)}
              onInstall={() => install(kit)}
              onUninstall={() => setPendingUninstall(kit)}
              onUse={() => onUseKit(kit.id)}
            />
          ))}
        </ul>
      </Tabs.Content>

      {selected && (
        <KitDetail
          kit={selected}
          installedKits={installedKits}
          onTryAsking={text => tryAsking(selected, text)}
          onClose={() => setSelected(undefined)}
        />
      )}
      {installPrompt && (
        <ConfirmDialog
          title={t('kitInstallAndTryTitle', { name: nameOf(installPrompt.kit) })}
          message={t('kitInstallAndTryMessage')}
          confirmLabel={t('kitInstallAndTry')}
          onConfirm={() => installAndTry(installPrompt)}
          onCancel={() => setInstallPrompt(undefined)}
        />
      )}
      {pendingUninstall && (
        <ConfirmDialog
          title={t('kitUninstallTitle', { name: nameOf(pendingUninstall) })}
          message={t('kitUninstallMessage')}
          confirmLabel={t('kitUninstall')}
          isDangerous
          onConfirm={() => confirmUninstall(pendingUninstall)}
          onCancel={() => cancelUninstall(pendingUninstall)}
        />
      )}
    </Tabs.Root>
  );
}
