import { recordOf } from '@shared/json';
import { t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import {
  Button,
  ConfirmDialog,
  classNames,
  IconButton,
  Modal,
  Spinner,
  useDialogFocus,
  useWasShown,
} from '@window/widgets';
import { X } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { type RefObject, useEffect, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Banner } from './Banner';
import { type PendingChange, type SettingsDialogCommands, SettingsDialogProvider, type SettingsPage } from './page';
import { SETTINGS_PAGES } from './pages';
import { describeSaveFailure } from './saveFailure';

export interface SettingsDialogProps {
  /** Key of the page to show first. */
  initialTab?: string;
  /** Changes with every request to open, so that an open dialog turns to the wanted page again. */
  initialTabRequestId?: string | number;
  /** Changes when the user goes elsewhere, with a notification say. Asks before unsaved changes are lost. */
  leaveRequestId?: number;
  /** Why the settings were opened, when the user did not ask for them. */
  notice?: string;
  /** Lets the user sign in to their account instead, which closes the settings. */
  onSignIn?(): void;
  /** What the user's organisation has decided. */
  enterpriseConfig?: unknown;
  onClose(): void;
}

/** Requests may name a page that does not exist here. */
const findPage = (pages: SettingsPage[], key?: string) => pages.find(page => page.key === key) ?? pages[0]!;

/** An organisation can hide pages. */
function listPages(enterpriseConfig: unknown, hasAccountService: boolean): SettingsPage[] {
  const ui = recordOf(recordOf(enterpriseConfig).ui);
  return SETTINGS_PAGES.filter(({ key }) => ui[`settings.${key}`] !== 'hide')
    .filter(({ needsAccountService }) => hasAccountService || !needsAccountService)
    .toSorted((a, b) => a.order - b.order);
}

/** The frame of the pages. It saves what they let wait for it; what applies at once is no part of that. */
export function SettingsDialog({
  initialTab,
  initialTabRequestId,
  leaveRequestId,
  notice,
  onSignIn,
  enterpriseConfig,
  onClose,
}: SettingsDialogProps) {
  const titleId = useId();
  const panelRef = useDialogFocus<HTMLDivElement>(() => close());
  const isOpen = useRef(true);
  const hasAccountService = useAppSelector(({ auth }) => auth.service !== null);
  const pages = listPages(enterpriseConfig, hasAccountService);
  const [page, setPage] = useState(() => findPage(pages, initialTab));
  const [shownNotice, setShownNotice] = useState(notice);
  const [error, setError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const pendingChanges = useRef(new Map<SettingsPage, Set<RefObject<PendingChange>>>());
  const [pagesWithMainButton, setPagesWithMainButton] = useState<SettingsPage[]>([]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the number alone tells one request from the next
  useEffect(() => {
    setPage(findPage(pages, initialTab));
    setShownNotice(notice);
  }, [initialTab, initialTabRequestId]);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const findShownTab = () => panelRef.current?.querySelector<HTMLElement>('[role="tab"][data-state="active"]');
  // In a narrow window the tabs stand side by side, and not all of them fit.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another page is shown
  useEffect(() => {
    findShownTab()?.scrollIntoView?.({ inline: 'nearest', block: 'nearest' });
  }, [page.key]);

  // Storing may take longer than the settings are open, and its failure must be seen all the same.
  const fail = (text: string) => (isOpen.current ? setError(text) : showErrorToast(text));

  const commandsFor = (each: SettingsPage): SettingsDialogCommands => ({
    pages,
    isPageShown: each === page,
    fail,
    notify: text => (isOpen.current ? setShownNotice(text) : showToast(text)),
    clearBanners() {
      setError(undefined);
      setShownNotice(undefined);
    },
    openPage(key) {
      flushSync(() => setPage(findPage(pages, key)));
      findShownTab()?.focus();
    },
    addPendingChange(change) {
      const ofPage = pendingChanges.current.get(each) ?? new Set();
      pendingChanges.current.set(each, ofPage.add(change));
      return () => ofPage.delete(change);
    },
    setHasMainButton: hasOne =>
      setPagesWithMainButton(pages => [...pages.filter(other => other !== each), ...(hasOne ? [each] : [])]),
  });

  const [isAskingToDiscard, setIsAskingToDiscard] = useState(false);
  const close = () => {
    const changes = [...pendingChanges.current.values()].flatMap(ofPage => [...ofPage]);
    if (changes.some(({ current }) => current.hasChanges)) setIsAskingToDiscard(true);
    else onClose();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each request
  useEffect(() => {
    if (leaveRequestId) close();
  }, [leaveRequestId]);

  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    setError(undefined);
    for (const page of pages) {
      try {
        for (const { current: change } of pendingChanges.current.get(page) ?? []) {
          if (change.hasChanges) await change.save();
        }
      } catch (failure) {
        setPage(page);
        fail(describeSaveFailure(failure));
        setIsSaving(false);
        return;
      }
    }
    if (isOpen.current) onClose();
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
        // Clipped, not hidden: whoever scrolls a field into view would else move the whole dialog.
        className="relative flex min-w-0 flex-1 overflow-clip rounded-xl bg-surface-raised shadow-floating outline-none animate-grow"
      >
        <Tabs.Root
          orientation="vertical"
          value={page.key}
          onValueChange={key => setPage(findPage(pages, key))}
          className="flex min-w-0 flex-1 max-sm:flex-col"
        >
          <div className="flex min-w-44 shrink-0 flex-col gap-3 border-r bg-surface px-3 py-4 max-sm:border-r-0 max-sm:border-b max-sm:py-2 max-sm:pr-12">
            <h2 id={titleId} className="px-2 text-title font-semibold max-sm:sr-only">
              {t('settings')}
            </h2>
            <Tabs.List
              aria-label={t('settings')}
              className="flex min-h-0 flex-col gap-0.5 overflow-y-auto max-sm:flex-row max-sm:overflow-x-auto"
            >
              {pages.map(({ key, label, icon }) => (
                <Tabs.Trigger
                  key={key}
                  value={key}
                  data-autofocus={key === page.key}
                  className="flex h-9 shrink-0 items-center gap-2.5 rounded-lg px-2 -outline-offset-2 text-left text-text-secondary transition-colors hover:bg-surface-hover data-[state=active]:bg-surface-hover data-[state=active]:font-medium data-[state=active]:text-foreground"
                >
                  {icon}
                  {t(label)}
                </Tabs.Trigger>
              ))}
            </Tabs.List>
          </div>
          <div className="flex min-h-0 min-w-0 flex-1 flex-col">
            <header className="flex h-13 shrink-0 items-center justify-between border-b pr-3 pl-5 max-sm:absolute max-sm:top-0 max-sm:right-0 max-sm:border-b-0">
              <h3 className="text-title font-semibold max-sm:hidden">{t(page.label)}</h3>
              <IconButton label={t('close')} size="small" onClick={close}>
                <X size={16} />
              </IconButton>
            </header>
            {error && <Banner isError text={error} onClose={() => setError(undefined)} />}
            {shownNotice && (
              <Banner text={shownNotice} onClose={() => setShownNotice(undefined)}>
                {/* Other pages sign in to other accounts. */}
                {onSignIn && shownNotice === notice && page.key === initialTab && (
                  <Button
                    size="small"
                    onClick={() => {
                      onSignIn();
                      close();
                    }}
                  >
                    {t('login')}
                  </Button>
                )}
              </Banner>
            )}
            {pages.map(each => (
              <SettingsDialogProvider key={each.key} value={commandsFor(each)}>
                <PagePanel page={each} isShown={each === page} />
              </SettingsDialogProvider>
            ))}
            <footer className="flex shrink-0 justify-end gap-2 border-t px-5 py-3">
              <Button onClick={onClose}>{t('cancel')}</Button>
              {/* Never disabled: the focus would be lost with it. */}
              <Button
                look={pagesWithMainButton.includes(page) ? 'plain' : 'primary'}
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
      {isAskingToDiscard && (
        <ConfirmDialog
          title={t('settingsDiscardTitle')}
          message={t('settingsDiscardMessage')}
          confirmLabel={t('settingsDiscard')}
          cancelLabel={t('settingsKeepEditing')}
          isDangerous
          onConfirm={onClose}
          onCancel={() => setIsAskingToDiscard(false)}
        />
      )}
    </Modal>
  );
}

/** Drawn from the first time that the page is opened. Afterwards it stays, hidden, with what was typed into it. */
function PagePanel({ page: { key, Page, isBare }, isShown }: { page: SettingsPage; isShown: boolean }) {
  const wasShown = useWasShown(isShown);
  return (
    <Tabs.Content
      value={key}
      forceMount
      hidden={!isShown}
      tabIndex={-1}
      className={classNames('min-h-0 flex-1 outline-none', !isBare && 'overflow-y-auto px-5 py-2')}
    >
      {wasShown && <Page />}
    </Tabs.Content>
  );
}
