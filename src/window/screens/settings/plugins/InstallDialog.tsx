/*
 * Asks where a plug-in comes from and installs it through the desktop bridge. The chosen source
 * decides which fields are shown and which values are sent, and changing it empties the form.
 * While the installation runs, its log is shown and the dialog refuses to close. A failure leaves
 * the dialog open with an error text for another try; a success tells the caller first and then
 * closes.
 */
import type { PluginInstallParams } from '@shared/plugins/records';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { Button, Dialog, Field, FormError, SegmentedChoice, Spinner, TextInput } from '@window/widgets';
import { useId, useState } from 'react';
import { reportPluginAction } from './analytics';
import { InstallLog, useInstallLog } from './InstallLog';

/**
 * The bridge also takes `clawhub`, but that source has no entry in `SOURCES` and so cannot be
 * chosen here.
 */
type Source = Exclude<PluginInstallParams['source'], 'clawhub'>;

/**
 * Each `Source` needs its entry, since the lookup of the chosen one takes a hit for granted.
 */
const SOURCES: { value: Source; label: TextKey; spec: TextKey; placeholder: string }[] = [
  { value: 'npm', label: 'pluginsSourceNpm', spec: 'pluginsPackage', placeholder: '@scope/plugin' },
  { value: 'git', label: 'pluginsSourceGit', spec: 'pluginsRepository', placeholder: 'https://example.com/plugin.git' },
  { value: 'local', label: 'pluginsSourceLocal', spec: 'pluginsFolder', placeholder: '' },
];

const EMPTY = { spec: '', version: '', registry: '' };

interface InstallDialogProps {
  onInstalled(): void;
  onClose(): void;
}

export function InstallDialog({ onInstalled, onClose }: InstallDialogProps) {
  const formId = useId();
  const [source, setSource] = useState<Source>('npm');
  const [form, setForm] = useState(EMPTY);
  const [error, setError] = useState<string>();
  const [isInstalling, setIsInstalling] = useState(false);
  const log = useInstallLog();
  const { spec: specLabel, placeholder } = SOURCES.find(({ value }) => value === source)!;
  const edit = (change: Partial<typeof EMPTY>) => setForm({ ...form, ...change });

  const install = async () => {
    const spec = form.spec.trim();
    // Enter in a field submits the form too, whatever the button's `aria-disabled` says, so a
    // second run has to be stopped here.
    if (!spec || isInstalling) return;
    // Blank text becomes `undefined`, and so does a value the source has no field for. With `git`,
    // the registry is `undefined` and a version typed as " main " goes out as "main".
    const registry = (source === 'npm' && form.registry.trim()) || undefined;
    const version = (source !== 'local' && form.version.trim()) || undefined;
    setIsInstalling(true);
    setError(undefined);
    // Otherwise the output of an earlier failed attempt would stand above the new one.
    log.clear();
    // A rejected call becomes a failed answer, so the buttons come free again and the general text
    // stands in for the empty error.
    const answer = await window.desktopBridge.plugins
      .install({ source, spec, registry, version })
      .catch(() => ({ ok: false, error: '' }) as const);
    setIsInstalling(false);
    // `undefined` means that the question does not apply, unlike the `false` of an npm
    // installation without a registry.
    const hasRegistry = source === 'npm' ? !!registry : undefined;
    reportPluginAction('install', answer.ok, { hasRegistry, hasVersion: !!form.version.trim(), installSource: source });
    if (!answer.ok) return setError(answer.error || t('pluginsInstallFailed'));
    onInstalled();
    onClose();
  };
  const chooseFolder = async () => {
    const answer = await window.desktopBridge.dialog.selectDirectory();
    if (answer.success && answer.path) edit({ spec: answer.path });
  };

  return (
    <Dialog
      title={t('pluginsInstall')}
      keepsOpen
      onClose={() => !isInstalling && onClose()}
      className="w-[34rem]"
      actions={
        <>
          <Button aria-disabled={isInstalling} onClick={() => !isInstalling && onClose()}>
            {t('cancel')}
          </Button>
          <Button
            look="primary"
            type="submit"
            form={formId}
            aria-disabled={isInstalling}
            icon={isInstalling && <Spinner />}
          >
            {t(isInstalling ? 'pluginsInstalling' : 'pluginsInstallAction')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className="flex flex-col gap-4 pt-1"
        onSubmit={event => {
          // The browser would otherwise submit the form itself and load the page anew.
          event.preventDefault();
          void install();
        }}
      >
        <p className="text-text-secondary">{t('pluginsInstallWarning')}</p>
        <div>
          <SegmentedChoice
            label={t('pluginsSource')}
            value={source}
            options={SOURCES.map(({ value, label }) => ({ value, label: t(label) }))}
            onChange={chosen => {
              setSource(chosen);
              // A package name means nothing as a repository or folder, and a field that is now
              // hidden must not keep its old text.
              setForm(EMPTY);
              setError(undefined);
            }}
          />
        </div>
        <div className="flex items-end gap-2">
          <div className="min-w-0 flex-1">
            <Field label={t(specLabel)}>
              <TextInput
                data-autofocus
                value={form.spec}
                placeholder={placeholder}
                onChange={event => edit({ spec: event.target.value })}
              />
            </Field>
          </div>
          {source === 'local' && <Button onClick={chooseFolder}>{t('pluginsChooseFolder')}</Button>}
        </div>
        {source !== 'local' && (
          <Field
            label={t(source === 'npm' ? 'pluginsVersion' : 'pluginsBranch')}
            hint={source === 'npm' && t('pluginsVersionHint')}
          >
            <TextInput value={form.version} onChange={event => edit({ version: event.target.value })} />
          </Field>
        )}
        {source === 'npm' && (
          <Field label={t('pluginsRegistry')} hint={t('pluginsRegistryHint')}>
            <TextInput value={form.registry} onChange={event => edit({ registry: event.target.value })} />
          </Field>
        )}
        <InstallLog text={log.text} />
        <FormError text={error} />
      </form>
    </Dialog>
  );
}
