import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { Button, IconButton, Modal, Spinner, useDialogFocus } from '@window/widgets';
import { X } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { useEffect, useId, useRef, useState } from 'react';
import { AppearanceTab } from './appearance/AppearanceTab';
import { Banner } from './Banner';
import { GeneralTab } from './general/GeneralTab';
import { ModelSettingsSection } from './models/ModelSettingsSection';
import { isProviderOn } from './models/rules/providerTable';
import { reasonOf, useProviderSettings } from './models/useProviderSettings';
import { findTab, SETTINGS_TABS, SettingsTabKey } from './tabs';
import { useAppSettings } from './useAppSettings';

export interface SettingsDialogProps {
  /** Key of the tab to show first. */
  initialTab?: string;
  /** Changes with every request to open, so that an open dialog turns to the wanted tab again. */
  initialTabRequestId?: string | number;
  /** Why the settings were opened, when the user did not ask for them. */
  notice?: string;
  onClose(): void;
}

/** The frame of the pages. What applies at once (language, theme, a tested provider) is no part of its save. */
export function SettingsDialog({ initialTab, initialTabRequestId, notice, onClose }: SettingsDialogProps) {
  const titleId = useId();
  const panelRef = useDialogFocus<HTMLDivElement>(onClose);
  const isOpen = useRef(true);
  const [tab, setTab] = useState(() => findTab(initialTab));
  const [isNoticeRead, setIsNoticeRead] = useState(false);
  const [error, setError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const settings = useAppSettings();
  // Storing may outlast the settings, and must not fail in silence.
  const fail = (text: string) => (isOpen.current ? setError(text) : showErrorToast(text));
  const providers = useProviderSettings({
    fail,
    clear() {
      setError(undefined);
      setIsNoticeRead(true);
    },
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the number alone tells one request from the next
  useEffect(() => {
    setTab(findTab(initialTab));
    setIsNoticeRead(false);
  }, [initialTab, initialTabRequestId]);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  // Saving a key does not switch its provider on, testing it does.
  const isTestNext = tab === SettingsTabKey.Model && !isProviderOn(providers.activeKey, providers.active);

  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    setError(undefined);
    try {
      await providers.save(settings.changes);
      await settings.saveCodingOptimization();
      if (isOpen.current) onClose();
    } catch (failure) {
      fail(t('settingsSaveFailed', { reason: reasonOf(failure) }));
      setIsSaving(false);
    }
  };

  return (
    // The backdrop does not close it: a stray press would cost what was typed.
    <Modal onClose={() => {}} className="flex h-[42rem] max-h-full w-[60rem] max-w-full">
      <div
        ref={panelRef}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className="flex min-w-0 flex-1 overflow-hidden rounded-xl bg-surface-raised shadow-floating outline-none animate-grow"
      >
        <Tabs.Root
          orientation="vertical"
          value={tab}
          onValueChange={chosen => setTab(findTab(chosen))}
          className="flex min-w-0 flex-1"
        >
          <div className="flex min-w-44 shrink-0 flex-col gap-3 border-r bg-surface px-3 py-4">
            <h2 id={titleId} className="px-2 text-title font-semibold">
              {t('settings')}
            </h2>
            <Tabs.List aria-label={t('settings')} className="flex flex-col gap-0.5">
              {SETTINGS_TABS.map(({ key, label, icon }) => (
                <Tabs.Trigger
                  key={key}
                  value={key}
                  data-autofocus={key === tab && tab !== SettingsTabKey.Model ? true : undefined}
                  className="flex h-9 items-center gap-2.5 rounded-lg px-2 text-left text-text-secondary transition-colors hover:bg-surface-hover data-[state=active]:bg-surface-hover data-[state=active]:font-medium data-[state=active]:text-foreground"
                >
                  {icon}
                  {t(label)}
                </Tabs.Trigger>
              ))}
            </Tabs.List>
          </div>
          <div className="flex min-w-0 flex-1 flex-col">
            <header className="flex h-13 shrink-0 items-center justify-between border-b pr-3 pl-5">
              <h3 className="text-title font-semibold">{t(SETTINGS_TABS.find(({ key }) => key === tab)!.label)}</h3>
              <IconButton label={t('close')} size="small" onClick={onClose}>
                <X size={16} />
              </IconButton>
            </header>
            {error && <Banner isError text={error} onClose={() => setError(undefined)} />}
            {notice && !isNoticeRead && <Banner text={notice} onClose={() => setIsNoticeRead(true)} />}
            <Tabs.Content
              value={SettingsTabKey.General}
              tabIndex={-1}
              className="min-h-0 flex-1 overflow-y-auto px-5 py-2"
            >
              <GeneralTab settings={settings} />
            </Tabs.Content>
            <Tabs.Content
              value={SettingsTabKey.Appearance}
              tabIndex={-1}
              className="min-h-0 flex-1 overflow-y-auto px-5 py-4"
            >
              <AppearanceTab settings={settings} onError={setError} />
            </Tabs.Content>
            <Tabs.Content value={SettingsTabKey.Model} tabIndex={-1} className="min-h-0 flex-1">
              <ModelSettingsSection settings={providers} />
            </Tabs.Content>
            <footer className="flex shrink-0 justify-end gap-2 border-t px-5 py-3">
              <Button onClick={onClose}>{t('cancel')}</Button>
              {/* Never disabled: the focus would be lost with it. */}
              <Button
                look={isTestNext ? 'plain' : 'primary'}
                aria-disabled={isSaving}
                icon={isSaving && <Spinner />}
                onClick={save}
              >
                {t(isSaving ? 'saving' : 'save')}
              </Button>
            </footer>
          </div>
        </Tabs.Root>
      </div>
    </Modal>
  );
}
