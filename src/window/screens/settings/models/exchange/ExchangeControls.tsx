/*
 * Offers the import and export of providers as two buttons. The work happens in a hook, which
 * reports what is running and when it needs a password; this component draws that state and
 * supplies the chosen file. The import button merely opens a hidden file input, whose change event
 * starts the actual import.
 */
import { t } from '@window/services/i18n';
import { Button, Spinner } from '@window/widgets';
import { Download, Upload } from 'lucide-react';
import { useRef } from 'react';
import type { Providers } from '../rules/providerTable';
import { PasswordDialog } from './PasswordDialog';
import { useProviderExchange } from './useProviderExchange';

interface ExchangeControlsProps {
  providers: Providers;
  onImport(imported: Providers): void;
}

export function ExchangeControls({ providers, onImport }: ExchangeControlsProps) {
  // While something runs, its button shows a spinner and both are marked as disabled. The password
  // dialog is keyed by the question's error, so a new error mounts it afresh with an empty field.
  const { question, busy, exportProviders, importProviders } = useProviderExchange(providers, onImport);
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <div className="flex flex-wrap gap-1 border-t px-2 py-1.5">
      <Button
        look="quiet"
        size="small"
        icon={busy === 'import' ? <Spinner /> : <Download size={14} />}
        aria-disabled={busy !== undefined}
        title={t('importProvidersHint')}
        onClick={() => !busy && chooser.current?.click()}
      >
        {t('importProviders')}
      </Button>
      <Button
        look="quiet"
        size="small"
        icon={busy === 'export' ? <Spinner /> : <Upload size={14} />}
        aria-disabled={busy !== undefined}
        title={t('exportProvidersHint')}
        onClick={exportProviders}
      >
        {t('exportProviders')}
      </Button>
      <input
        ref={chooser}
        type="file"
        accept=".json,application/json"
        aria-label={t('importProvidersHint')}
        hidden
        onChange={event => {
          // The file must be taken out before the value is cleared, as clearing empties the
          // input's list.
          const [file] = event.target.files ?? [];
          // Otherwise the same file could not be chosen again.
          event.target.value = '';
          // There is no file if the choice came back empty.
          if (file) importProviders(file);
        }}
      />
      {question && <PasswordDialog key={question.error} {...question} />}
    </div>
  );
}
