/*
 * Shows the network mode and the blocked hosts of the agent's browser and lets the user change
 * both. The configuration belongs to the parent: an edit builds a complete new one, passes it to
 * onChange, and is seen here once it returns as value. Only two things are kept locally, whether
 * the dialog is open and the text typed into it.
 */
import { normalizeBrowserHostnameList } from '@shared/browser';
import { BrowserNetworkMode, BrowserProfileMode, type BrowserWebAccessConfig } from '@shared/browser/webAccess';
import { t } from '@window/services/i18n';
import { Button, Dialog, Select, SettingRow, TextInput } from '@window/widgets';
import { useState } from 'react';
import { HostnameList } from './HostnameList';

interface BrowserWebAccessSettingsProps {
  value: BrowserWebAccessConfig;
  onChange(value: BrowserWebAccessConfig): void;
}

/** How far the agent's browser may reach. */
export function BrowserWebAccessSettings({ value, onChange }: BrowserWebAccessSettingsProps) {
  const { networkMode, blockedHostnames } = value;
  const [isAdding, setIsAdding] = useState(false);
  // The order of the spreads matters: the old value comes first, so untouched fields survive, and
  // the edited part comes last, so it wins. Each edit also turns the browser on with the managed
  // profile.
  const change = (part: Partial<BrowserWebAccessConfig>) =>
    onChange({ ...value, browserEnabled: true, profileMode: BrowserProfileMode.Managed, ...part });
  // Takes the complete new list, not one host, and normalises all of it, for a removal too.
  const block = (hostnames: string[]) => change({ blockedHostnames: normalizeBrowserHostnameList(hostnames) });
  const isStrict = networkMode === BrowserNetworkMode.Strict;
  return (
    <div className="flex flex-col gap-4 py-2">
      <SettingRow
        label={t('browserNetworkSectionTitle')}
        hint={t(isStrict ? 'browserNetworkStrictDescription' : 'browserNetworkOpenDescription')}
      >
        <Select<BrowserNetworkMode>
          label={t('browserNetworkSectionTitle')}
          value={networkMode}
          options={[
            { value: BrowserNetworkMode.ProxyCompatible, label: t('browserNetworkOpen') },
            { value: BrowserNetworkMode.Strict, label: t('browserNetworkStrict') },
          ]}
          onChange={mode => change({ networkMode: mode })}
        />
      </SettingRow>
      <HostnameList
        title={t('browserBlockedHostnames')}
        description={t('browserBlockedHostnamesDescription')}
        hostnames={blockedHostnames}
        onAdd={() => setIsAdding(true)}
        onRemove={hostname => block(blockedHostnames.filter(other => other !== hostname))}
      />
      {isAdding && (
        <AddDialog
          known={blockedHostnames}
          onAdd={hostname => block([...blockedHostnames, hostname])}
          onClose={() => setIsAdding(false)}
        />
      )}
    </div>
  );
}

interface AddDialogProps {
  known: readonly string[];
  onAdd(hostname: string): void;
  onClose(): void;
}

function AddDialog({ known, onAdd, onClose }: AddDialogProps) {
  // The dialog is mounted only while a host is being added, so each opening starts with an empty
  // draft.
  const [draft, setDraft] = useState('');
  // Text that yields no hostname, such as "two words", gives an empty list and leaves entry
  // undefined.
  const [entry] = normalizeBrowserHostnameList([draft]);
  const canAdd = !!entry && !known.includes(entry);
  const add = () => {
    // The button is disabled in this case, but the Enter key calls add directly and needs the
    // check.
    if (!canAdd) return;
    onAdd(entry);
    onClose();
  };
  return (
    <Dialog
      title={t('browserAddBlockedHostnameTitle')}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{t('cancel')}</Button>
          <Button look="primary" disabled={!canAdd} onClick={add}>
            {t('add')}
          </Button>
        </>
      }
    >
      <p className="mb-3 text-text-secondary">{t('browserAddBlockedHostnameDescription')}</p>
      <TextInput
        autoFocus
        value={draft}
        aria-label={t('browserAddBlockedHostnameTitle')}
        placeholder={t('browserHostnameInputPlaceholder')}
        onChange={event => setDraft(event.target.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          add();
        }}
      />
    </Dialog>
  );
}
