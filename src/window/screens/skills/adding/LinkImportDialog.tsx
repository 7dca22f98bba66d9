/*
 * Asks for a link to a skill on one of two tabs and hands it on trimmed. The dialog keeps the
 * typed text itself, while the tab, the error and the running state belong to the owner. A link
 * that does not fit the tab goes to setError and returns as the error prop; one that fits goes to
 * onSubmit. Submitting does not close the dialog, so that is left to the owner.
 */
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { Button, Dialog, Field, FormError, Spinner, TabList, TextInput } from '@window/widgets';
import { Tabs } from 'radix-ui';
import { useEffect, useId, useState } from 'react';
import { findLinkMismatch, type ImportTab, importSourceTypes } from './importLink';

/**
 * A new ImportTab does not compile until it has all five texts here.
 */
const importTabConfig: Record<ImportTab, Record<'tab' | 'about' | 'field' | 'placeholder' | 'examples', TextKey>> = {
  github: {
    tab: 'githubTabLabel',
    about: 'githubImportDescription',
    field: 'githubImportUrlLabel',
    placeholder: 'githubSkillPlaceholder',
    examples: 'githubImportExamples',
  },
  clawhub: {
    tab: 'clawhubTabLabel',
    about: 'clawhubImportDescription',
    field: 'clawhubImportUrlLabel',
    placeholder: 'clawhubSkillPlaceholder',
    examples: 'clawhubImportExamples',
  },
};

interface LinkImportDialogProps {
  tab: ImportTab;
  onTabChange(tab: ImportTab): void;
  isAdding: boolean;
  /** Why the last link was not taken. */
  error?: string;
  setError(text?: string): void;
  onSubmit(link: string): void;
  onClose(): void;
}

export function LinkImportDialog({
  tab,
  onTabChange,
  isAdding,
  error,
  setError,
  onSubmit,
  onClose,
}: LinkImportDialogProps) {
  const [link, setLink] = useState('');
  // The address arrives after the first render, and its arrival redraws the hint and the
  // placeholder.
  const clawHub = useClawHubUrl();
  // The submit button stands among the dialog's actions, outside the form, and reaches it only
  // through this id.
  const formId = useId();
  const config = importTabConfig[tab];
  const submit = () => {
    const text = link.trim();
    // The attribute aria-disabled does not by itself stop a form from being submitted, so a second
    // submission is refused here. A blank link is dropped without an error.
    if (isAdding || !text) return;
    // For example, "ann/pdf" passes on the github tab but is a mismatch on clawhub, where a full
    // address is required.
    const mismatch = findLinkMismatch(text, tab, clawHub);
    if (mismatch) setError(t(mismatch));
    else onSubmit(text);
  };
  return (
    <Dialog
      title={t('skillLinkTitle')}
      keepsOpen
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{t('cancel')}</Button>
          <Button type="submit" form={formId} look="primary" aria-disabled={isAdding} icon={isAdding && <Spinner />}>
            {t(isAdding ? 'skillAdding' : 'skillInstall')}
          </Button>
        </>
      }
    >
      <Tabs.Root
        value={tab}
        onValueChange={value => {
          // Text typed for one source is not carried over to the other tab.
          setLink('');
          onTabChange(value as ImportTab);
        }}
      >
        <TabList
          label={t('skillDetailSource')}
          tabs={importSourceTypes.map(value => ({ value, label: t(importTabConfig[value].tab) }))}
          className="mb-4 border-b"
        />
        <Tabs.Content value={tab} tabIndex={-1}>
          <form
            id={formId}
            className="flex flex-col gap-4"
            onSubmit={event => {
              // Without this the browser would submit the form itself and load the window anew.
              event.preventDefault();
              submit();
            }}
          >
            <p className="text-text-secondary">{t(config.about)}</p>
            <Field label={t(config.field)} hint={t(config.examples, { clawHub })}>
              <TextInput
                data-autofocus
                value={link}
                placeholder={t(config.placeholder, { clawHub })}
                onChange={event => setLink(event.target.value)}
              />
            </Field>
            <FormError text={error} />
          </form>
        </Tabs.Content>
      </Tabs.Root>
    </Dialog>
  );
}

function useClawHubUrl(): string {
  const [url, setUrl] = useState('');
  // The void matters: React would take a returned promise for a cleanup function.
  useEffect(() => void window.desktopBridge.appInfo.getServices().then(({ clawHub }) => setUrl(clawHub)), []);
  return url;
}
