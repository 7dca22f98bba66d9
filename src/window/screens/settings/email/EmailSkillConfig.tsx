/*
 * Shows either the list of mail accounts or the details of the opened one, and both work on the
 * state of a single useEmailAccounts call. A failed load offers another try, and a spinner stands
 * in until the accounts are there. Cards open, toggle or delete their account through callbacks,
 * and a deletion waits for a confirmation. When the details close, the focus goes back to the card
 * they were opened from.
 */
import type { EmailSkillAccount } from '@shared/skills/email';
import { t } from '@window/services/i18n';
import { Button, ConfirmDialog, classNames, IconButton, Spinner, Switch } from '@window/widgets';
import { Mail, Plus, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { AccountDetail } from './AccountDetail';
import { getAccountDisplayName, getAccountSubtitle } from './rules/accounts';
import { useEmailAccounts } from './useEmailAccounts';

/** The mail accounts that agents may use. Every change is stored at once. */
export function EmailSkillConfig() {
  const accounts = useEmailAccounts();
  const { config, active } = accounts;
  // Set while the dialog is open. This is the account as it was when its delete button was
  // clicked: its name fills the title and its id is what gets deleted.
  const [pendingDelete, setPendingDelete] = useState<EmailSkillAccount>();
  /** Gets the focus back when its details close. */
  const lastOpened = useRef<string>(undefined);
  // Written while rendering, so the id outlasts `active`, which is undefined again once the list
  // returns. A ref is enough because nothing has to render when it changes.
  if (active) lastOpened.current = active.id;

  // Has to come before the check for the config: after a failed first load there is no config, and
  // the spinner would hide the error for good. Trying again resets hasLoadFailed, so the spinner
  // shows meanwhile.
  if (accounts.hasLoadFailed) {
    return (
      <div role="alert" className="flex flex-col items-center gap-3 py-14 text-center">
        <p>{t('emailConfigLoadError')}</p>
        <Button onClick={accounts.load}>{t('tryAgain')}</Button>
      </div>
    );
  }
  // Below this line the accounts were read. The hook's change functions need that, since they
  // build on the loaded config without checking for it.
  if (!config) return <Spinner />;
  // The save error stays above both views until a later write succeeds. The key on AccountDetail
  // gives each account a form of its own, with fresh advanced state and the focus set again.
  return (
    <div className="flex flex-col gap-4 py-2">
      {accounts.hasSaveFailed && (
        <p role="alert" className="text-danger">
          {t('emailConfigError')}
        </p>
      )}
      {active ? (
        <AccountDetail key={active.id} accounts={accounts} account={active} />
      ) : (
        <>
          <div className="flex items-center justify-between gap-4">
            <p className="text-text-secondary">{t('emailIntro')}</p>
            <Button icon={<Plus size={15} />} onClick={accounts.handleAddAccount}>
              {t('emailAddAccount')}
            </Button>
          </div>
          {config.accounts.length === 0 && <p className="py-10 text-center text-text-muted">{t('emailNoAccounts')}</p>}
          <ul className="flex flex-col gap-2">
            {config.accounts.map(account => (
              <AccountCard
                key={account.id}
                account={account}
                takesFocus={account.id === lastOpened.current}
                onOpen={() => accounts.openAccountDetail(account.id)}
                onToggle={enabled => accounts.changeAccount(account.id, { enabled })}
                onDelete={() => setPendingDelete(account)}
              />
            ))}
          </ul>
        </>
      )}
      {pendingDelete && (
        <ConfirmDialog
          title={t('emailDeleteTitle', { name: getAccountDisplayName(pendingDelete) })}
          message={t('emailDeleteMessage')}
          confirmLabel={t('delete')}
          isDangerous
          onConfirm={() => {
            accounts.deleteAccount(pendingDelete.id);
            // Closes without waiting for the write. If that fails, the message above the list
            // tells.
            setPendingDelete(undefined);
          }}
          onCancel={() => setPendingDelete(undefined)}
        />
      )}
    </div>
  );
}

interface AccountCardProps {
  account: EmailSkillAccount;
  /**
   * Read when the card mounts; later changes have no effect.
   */
  takesFocus: boolean;
  onOpen(): void;
  /**
   * Gets the new position of the switch, not the old one.
   */
  onToggle(enabled: boolean): void;
  onDelete(): void;
}

/**
 * One account in the list. It keeps no copy of the account's state: the switch shows
 * `account.enabled` and changes only when the parent passes the updated account.
 */
function AccountCard({ account, takesFocus, onOpen, onToggle, onDelete }: AccountCardProps) {
  const name = getAccountDisplayName(account);
  // Empty for a new account with neither address nor provider, and then its line is left out.
  const subtitle = getAccountSubtitle(account);
  const opener = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the list comes back
  useEffect(() => {
    // On the first visit no account was opened yet, so no card takes the focus. Toggling a switch
    // doesn't mount the cards again, so the focus stays on the switch.
    if (takesFocus) opener.current?.focus();
  }, []);
  // `relative` makes the list item the frame that the button's `after:absolute after:inset-0` area
  // fills. The switch and the delete button sit in a `relative` box further down, which puts them
  // above that area; without it a click on them would open the account.
  return (
    <li className="relative flex items-center gap-3 rounded-lg border px-3.5 py-3 transition-colors hover:bg-surface-hover">
      <Mail size={18} className="shrink-0 text-text-secondary" />
      <div className="min-w-0 flex-1">
        {/* Its area covers the card; the other controls lie above it. */}
        <button
          ref={opener}
          type="button"
          onClick={onOpen}
          className="block max-w-full truncate text-left font-medium after:absolute after:inset-0"
        >
          {name}
        </button>
        {subtitle && <p className="truncate text-small text-text-muted">{subtitle}</p>}
      </div>
      <span className="flex items-center gap-1.5 text-small text-text-muted">
        <span
          aria-hidden="true"
          className={classNames('size-2 rounded-full', account.enabled ? 'bg-success' : 'bg-text-muted')}
        />
        {t(account.enabled ? 'enabled' : 'disabled')}
      </span>
      <div className="relative flex items-center gap-2">
        <Switch label={t('emailEnable', { name })} checked={account.enabled} onChange={onToggle} />
        <IconButton label={t('delete')} size="small" onClick={onDelete}>
          <Trash2 size={15} />
        </IconButton>
      </div>
    </li>
  );
}
