/*
 * Shows the providers as a filterable list with a switch on each row, and below it the controls to
 * add, import and export providers. The settings object holds the data and the active key; only
 * the filter text is local. The filtered entries drive both the rows and the arrow keys, so hidden
 * providers are skipped. Switching, adding and deleting are left to the parent, which sends back
 * the provider that needs attention.
 */
import { ProviderName } from '@shared/providers';
import { t } from '@window/services/i18n';
import { hasProviderAuthConfigured } from '@window/services/providers/auth';
import { getProviderDisplayName, isCustomProvider } from '@window/services/providers/keys';
import { classNames, getProviderIcon, IconButton, Switch, TextInput, Tooltip } from '@window/widgets';
import { Plus, Trash2 } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useSettingsDialog } from '../page';
import { ExchangeControls } from './exchange/ExchangeControls';
import type { Attention } from './ModelSettingsSection';
import { findFreeCustomKey, isProviderOn } from './rules/providerTable';
import type { ProviderSignIn } from './signIn/providerSignIn';
import type { ProviderSettings } from './useProviderSettings';

interface ProviderListProps {
  settings: ProviderSettings;
  attention?: Attention;
  /**
   * Called without a key or account too. The parent then asks for what is missing instead of
   * switching.
   */
  onToggle(key: string): void;
  /** Called when a provider was clicked to see its detail. */
  onOpen(): void;
  /**
   * Asks for the deletion only; the parent shows a dialog to confirm it.
   */
  onDelete(key: string): void;
  onAdd(): void;
}

/** The list is one Tab stop. The arrow keys move through it and open each provider. */
export function ProviderList({ settings, attention, onToggle, onOpen, onDelete, onAdd }: ProviderListProps) {
  // Every key in the shown list must have an entry in the providers, because the lookups below
  // assert that it exists.
  const { providers, shown, activeKey, select, signIns } = settings;
  const { isPageShown } = useSettingsDialog();
  const [filter, setFilter] = useState('');
  // Blank input becomes an empty text, which each label includes, so the whole list is shown.
  const wanted = filter.trim().toLowerCase();
  // Matches the visible name or the internal key, so a provider can be found by either.
  const entries = shown
    .map(key => ({ key, provider: providers[key]!, label: getProviderDisplayName(key, providers[key]) }))
    .filter(({ key, label }) => label.toLowerCase().includes(wanted) || key.toLowerCase().includes(wanted));
  // Counts over the shown providers and not the filtered entries, so typing in the filter leaves
  // the number alone.
  const enabledCount = shown.filter(key => isProviderOn(key, providers[key]!)).length;
  // The row that can be reached with Tab. If the filter hides the active provider, the first match
  // takes over, or the list could not be entered by keyboard. With no match it is undefined.
  const tabStop = entries.some(({ key }) => key === activeKey) ? activeKey : entries[0]?.key;

  const list = useRef<HTMLUListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a hidden page cannot scroll, so it does when it is shown
  useEffect(() => {
    // With "nearest", a row that is already in view does not move.
    rowOf(list.current, activeKey)?.scrollIntoView({ block: 'nearest' });
  }, [activeKey, isPageShown]);

  // Moves from the active provider by one entry, selects the new one and puts the focus on its
  // row.
  const walk = (event: KeyboardEvent<HTMLElement>) => {
    // Any other key gives undefined, so it keeps its normal effect.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // If the filter hides the active provider, the index is -1: arrow down gives -1 + 1 = 0, the
    // first entry, while arrow up gives -2 and finds nothing.
    const next = step && entries[entries.findIndex(({ key }) => key === activeKey) + step];
    if (!step) return;
    // Done before the check for a next entry, so that the list does not scroll by itself at either
    // end.
    event.preventDefault();
    if (!next) return;
    select(next.key);
    // The row is already in the page. Its tabIndex of -1 does not prevent focus from code, so
    // there is no need to wait for the next render.
    rowOf(list.current, next.key)?.focus();
  };

  return (
    <section
      aria-label={t('providers')}
      className="flex w-56 shrink-0 flex-col border-r max-sm:w-full max-sm:border-r-0 max-sm:border-b"
    >
      <div className="flex flex-col gap-1 p-3 pb-2">
        <TextInput
          type="search"
          value={filter}
          placeholder={t('filterProviders')}
          aria-label={t('filterProviders')}
          onChange={event => setFilter(event.target.value)}
          onKeyDownCapture={event => {
            // With an empty filter the key passes on and can close the settings. With text in it,
            // the first press only clears the filter.
            if (event.key !== 'Escape' || !filter) return;
            event.preventDefault(); // or the settings would close
            setFilter('');
          }}
        />
        <p className="px-1 text-small text-text-muted">{t('providersEnabled', { count: enabledCount })}</p>
      </div>
      <ul ref={list} onKeyDown={walk} className="min-h-0 flex-1 overflow-y-auto px-2 pb-2 max-sm:max-h-32">
        {entries.map(({ key, provider, label }) => (
          <li
            key={key}
            className={classNames(
              'group relative flex items-center gap-1 rounded-lg pr-2 transition-colors',
              key === activeKey ? 'bg-surface-hover' : 'hover:bg-surface-hover/60',
              key !== activeKey && isCodingPlan(key) && 'bg-primary/5',
            )}
          >
            <button
              type="button"
              data-provider={key}
              aria-current={key === activeKey}
              tabIndex={key === tabStop ? 0 : -1}
              title={isCustomProvider(key) ? label : undefined}
              onClick={() => {
                // Selects before opening; in a small window the parent then scrolls down to the
                // detail.
                select(key);
                onOpen();
              }}
              className="flex h-10 min-w-0 flex-1 items-center gap-2.5 rounded-lg pl-2 text-left"
            >
              <span aria-hidden="true">{getProviderIcon(key)}</span>
              <span className="min-w-0">
                <span className={classNames('block truncate', isCodingPlan(key) && 'text-primary')}>{label}</span>
                {isCodingPlan(key) && (
                  <span className="block text-caption text-text-muted">{t('codingPlanOfficialProvider')}</span>
                )}
                {isCustomProvider(key) && (
                  <span className="block text-caption text-text-muted">{t('customBadge')}</span>
                )}
              </span>
            </button>
            {isCustomProvider(key) && (
              <IconButton
                label={t('deleteCustomProvider')}
                size="small"
                tabIndex={key === tabStop ? 0 : -1}
                onClick={() => onDelete(key)}
                className={classNames(
                  key !== activeKey && 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100',
                )}
              >
                <Trash2 size={15} />
              </IconButton>
            )}
            <EnableSwitch
              key={attention?.key === key ? attention.nonce : 0}
              isAsking={attention?.key === key}
              isOn={isProviderOn(key, provider)}
              hasAuth={hasProviderAuthConfigured(key, provider)}
              requirement={describeRequirement(signIns.isByAccount(key, provider), signIns.find(key))}
              label={t('enableProvider', { name: label })}
              tabIndex={key === tabStop ? 0 : -1}
              onChange={() => onToggle(key)}
            />
          </li>
        ))}
        {entries.length === 0 && <li className="px-2 py-3 text-text-muted">{t('noProviderFound')}</li>}
      </ul>
      {findFreeCustomKey(providers) && (
        <button
          type="button"
          onClick={() => {
            // A filter left in place could hide the new provider's row.
            setFilter('');
            onAdd();
          }}
          className="flex min-h-11 items-center gap-2 border-t px-4 py-1 text-left text-text-secondary transition-colors hover:bg-surface-hover hover:text-foreground"
        >
          <Plus size={16} />
          {t('addCustomProvider')}
        </button>
      )}
      <ExchangeControls providers={providers} onImport={settings.takeImported} />
    </section>
  );
}

/**
 * This one provider gets its own colours and a caption in the list.
 */
const isCodingPlan = (key: string) => key === ProviderName.KelvraCoding;

/**
 * Finds the button of a row, not the list item, since the button carries the attribute and can
 * take the focus. The result is undefined before the list is mounted and null if the filter hides
 * the row.
 */
const rowOf = (list: HTMLElement | null, key: string) => list?.querySelector<HTMLElement>(`[data-provider="${key}"]`);

/**
 * Used for the tooltip here and for the hint in the detail, so both say the same. In account use
 * it asks for a login, with a sign-in on offer for a key or login, and otherwise for a key.
 */
export function describeRequirement(isByAccount: boolean, signIn?: ProviderSignIn) {
  if (isByAccount) return t('enableRequiresLogin');
  return t(signIn ? 'enableRequiresKeyOrLogin' : 'enableRequiresApiKey');
}

interface EnableSwitchProps {
  isOn: boolean;
  /**
   * False dims the switch and turns on the tooltip, but does not disable the switch: the click has
   * to get through so that the parent can react.
   */
  hasAuth: boolean;
  /** What is missing without a key or account. */
  requirement: string;
  /**
   * Shakes the switch. The list also uses the nonce as React key, so each new try mounts it again
   * and restarts the animation.
   */
  isAsking: boolean;
  label: string;
  /**
   * Follows the row's tab stop, so Tab reaches the controls of one row instead of going through
   * all rows.
   */
  tabIndex: number;
  onChange(): void;
}

/** Without a key or account the switch stays off, and a click says what is missing. */
function EnableSwitch({ isOn, hasAuth, requirement, isAsking, ...rest }: EnableSwitchProps) {
  // The remaining props go to the switch as they are. Its checked value comes from the settings
  // alone, so a refused click leaves it off.
  return (
    <Tooltip content={requirement} disabled={hasAuth}>
      <span className={classNames('flex', !hasAuth && 'opacity-45 *:cursor-not-allowed', isAsking && 'animate-shake')}>
        <Switch checked={isOn} {...rest} />
      </span>
    </Tooltip>
  );
}
