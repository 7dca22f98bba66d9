/*
 * Runs the export and import of providers for the settings dialog, one at a time, and asks for a
 * password when none is stored or the stored one doesn't fit. Each run reads the stored password
 * first; a question is put into state as an object whose answer callback resumes the waiting run.
 * A password is stored only after it has worked. Imported providers reach the caller through
 * onImport once the whole merge is done.
 */
import { t } from '@window/services/i18n';
import { localStore } from '@window/services/localStore';
import { useState } from 'react';
import { useSettingsDialog } from '../../page';
import type { Providers } from '../rules/providerTable';
import { decryptSecret, decryptWithPassword } from './cipher';
import { buildProvidersExport } from './exportFile';
import { type ImportedFile, type ImportResult, mergeImport, readProvidersFile } from './importFile';

const PASSWORD_KEY = 'providers_export_password';

/**
 * The run that asked waits until answer is called, and busy stays set until then, so closing the
 * dialog must call it too, without a password.
 */
export interface PasswordQuestion {
  purpose: 'export' | 'import';
  /** Set after a password that did not fit. */
  error?: string;
  /** Without a password, the export or import ends. */
  answer(password?: string): void;
}

/** Takes the providers to another installation and back, as a file that a password protects. */
export function useProviderExchange(providers: Providers, onImport: (imported: Providers) => void) {
  const { fail, notify, clearBanners } = useSettingsDialog();
  const [question, setQuestion] = useState<PasswordQuestion>();
  const [busy, setBusy] = useState<PasswordQuestion['purpose']>();

  // Turns the dialog into a promise: it shows the question now and resolves with whatever answer
  // receives.
  const ask = (purpose: PasswordQuestion['purpose'], error?: string) =>
    new Promise<string | undefined>(resolve => {
      const answer = (password?: string) => {
        setQuestion(undefined);
        resolve(password);
      };
      setQuestion({ purpose, error, answer });
    });

  /** Only one export or import runs at a time. */
  const run = async (purpose: PasswordQuestion['purpose'], work: () => Promise<void>) => {
    if (busy) return;
    clearBanners();
    setBusy(purpose);
    try {
      await work();
    } catch (error) {
      console.error(`Failed to ${purpose} providers:`, error);
      fail(t(purpose === 'export' ? 'exportProvidersFailed' : 'importProvidersFailed'));
    } finally {
      setBusy(undefined);
    }
  };

  const exportProviders = () =>
    run('export', async () => {
      const stored = await localStore.getItem<string>(PASSWORD_KEY);
      // An empty stored password counts as none and leads to the question.
      const password = stored || (await ask('export'));
      if (!password) return;
      const file = await buildProvidersExport(providers, password);
      // Stored only after the file was built, so a failed export leaves no password behind.
      if (!stored) await localStore.setItem(PASSWORD_KEY, password);
      // The first ten characters of an ISO time are the day, in UTC.
      const day = file.exportedAt.slice(0, 10);
      download(`vudizizad-providers-${day}.json`, JSON.stringify(file, null, 2));
    });

  /** Repeats the import with other passwords until one fits or the user gives up. */
  const importWithPassword = async (file: ImportedFile): Promise<ImportResult | undefined> => {
    const stored = await localStore.getItem<string>(PASSWORD_KEY);
    // The first round may run without a password. A file with no encrypted keys then passes
    // without a question; otherwise opening a key throws, mergeImport reports it as unreadable,
    // and the user is asked.
    let password = stored ?? '';
    let error: string | undefined;
    for (;;) {
      // Every round merges from the start into a new result, and nothing is applied until one is
      // returned, so repeating it does no harm.
      const result = await mergeImport(file, providers, async encrypted => {
        if (!password) throw new Error('There is no password');
        return decryptWithPassword(encrypted, password);
      });
      // Some keys may be damaged although the password fits. If it opened two of three keys and
      // one of those is new, the result is accepted as partial instead of asking again.
      if (!result.hasUnreadableKeys || (password && result.hasNewKeys)) {
        // Only a password that opened everything is remembered, and one already stored is not
        // overwritten.
        if (password && !stored && !result.hasUnreadableKeys) await localStore.setItem(PASSWORD_KEY, password);
        return result;
      }
      // Without a password nothing was tried, so the first question carries no error.
      if (password) {
        console.warn('[Settings] v2 import failed: all key decryptions failed, likely wrong password');
        error = t('decryptProvidersFailed');
      }
      const answer = await ask('import', error);
      if (!answer) return undefined;
      password = answer;
    }
  };

  const importProviders = (chosen: File) =>
    run('import', async () => {
      const text = await chosen.text();
      console.info(`[Settings] importing providers from file: ${chosen.name}, size: ${chosen.size}`);
      const file = readProvidersFile(text);
      // Returning instead of throwing keeps run from showing its general error over this one.
      if (!file) return fail(t('invalidProvidersFile'));
      const result =
        file.version === 2
          ? await importWithPassword(file)
          : await mergeImport(file, providers, encrypted =>
              decryptSecret(encrypted, () => localStore.getItem('providers_export_key')),
            );
      // The user gave up, which is no failure, so no message appears.
      if (!result) return;
      const count = Object.keys(result.providers).length;
      if (!count) return fail(t('invalidProvidersFile'));
      onImport(result.providers);
      notify(t(result.hasUnreadableKeys ? 'decryptProvidersPartial' : 'providersImported', { count }));
    });

  return { question, busy, exportProviders, importProviders };
}

function download(name: string, text: string): void {
  const url = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  const link = Object.assign(document.createElement('a'), { href: url, download: name });
  link.click();
  // The object URL would keep the text in memory until the page goes away.
  URL.revokeObjectURL(url);
}
