/*
 * Joins the provider list, the detail of the active provider and the dialogs of the model
 * settings. The provider data and the changes to it come from one settings object, while this
 * component keeps what is passing: which dialog is open, which provider needs attention and where
 * the focus goes next. A request to switch on a provider without a key or account is turned into a
 * sign-in or a pointer to the key field. Each dialog is open for as long as its state has a value.
 */
import { hasProviderAuthConfigured } from '@window/services/providers/auth';
import { useEffect, useRef, useState } from 'react';
import { useMainButton } from '../page';
import { DeleteProviderConfirmDialog } from './DeleteProviderConfirmDialog';
import { getFieldId } from './KeyFields';
import { ModelEditorDialog } from './ModelEditorDialog';
import { ProviderDetail } from './ProviderDetail';
import { ProviderList } from './ProviderList';
import { emptyModelForm, type ModelForm, openModelForm } from './rules/modelForm';
import { isProviderOn } from './rules/providerTable';
import { TestResultDialog } from './TestResultDialog';
import { useProviderSettings } from './useProviderSettings';

/** A provider that the user tried to enable without a key. `nonce` grows with each try, to repeat the animation. */
export interface Attention {
  key: string;
  /**
   * Starts at 1 and also grows when the next try is for another provider.
   */
  nonce: number;
}

/**
 * Time for React to render the newly selected detail before its field is looked up.
 */
const FOCUS_AFTER_MS = 80;

export function ModelSettingsSection() {
  const settings = useProviderSettings();
  const { providers, activeKey, testResult } = settings;
  const [requested, setAttention] = useState<Attention>();
  // Both the content for the editor and the sign that it is open; undefined closes it.
  const [form, setForm] = useState<ModelForm>();
  // The dialog also needs the provider to exist still, so a key left over from a removed provider
  // shows nothing.
  const [keyToDelete, setKeyToDelete] = useState<string>();
  const detail = useRef<HTMLDivElement>(null);
  const addModelRef = useRef<HTMLButtonElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A focus that is still waiting must not fire after the section is gone.
  useEffect(() => () => clearTimeout(timer.current), []);

  // Saving a key does not switch its provider on, testing it does.
  useMainButton(!isProviderOn(activeKey, settings.active));

  const hasAuth = (key: string) => hasProviderAuthConfigured(key, providers[key] ?? {});
  // Derived on each render instead of being cleared: once the provider has a key or account, the
  // hint and the shake end by themselves.
  const attention = requested && !hasAuth(requested.key) ? requested : undefined;

  // With a key or account this simply switches the provider. Otherwise it opens the provider and
  // either starts the sign-in, if no key can be used there, or marks the missing key and focuses
  // its field.
  const toggle = (key: string) => {
    if (hasAuth(key)) return settings.toggle(key);
    settings.select(key);
    // Compared with false on purpose: a provider without any sign-in gives undefined here and goes
    // on to the key field.
    if (settings.signIns.find(key)?.takesKey === false) return settings.signIns.signIn(key);
    setAttention(last => ({ key, nonce: (last?.nonce ?? 0) + 1 }));
    focusSoon(getFieldId(key, 'apiKey'));
  };
  /** The field may not be there yet. */
  const focusSoon = (id: string) => {
    // One timer serves all callers, so the latest request wins and the focus does not jump twice.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      const field = document.getElementById(id);
      // The plain focus would scroll at once and spoil the smooth scrolling of the next line.
      field?.focus({ preventScroll: true });
      field?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    }, FOCUS_AFTER_MS);
  };
  const add = () => {
    // No key comes back if no provider was added, and then there is nothing to focus.
    const key = settings.addCustom();
    if (key) focusSoon(getFieldId(key, 'displayName'));
  };

  return (
    <div className="flex h-full min-h-0 max-sm:block max-sm:overflow-y-auto">
      <ProviderList
        settings={settings}
        // In a small window the detail is below the list.
        onOpen={() => detail.current?.scrollIntoView({ block: 'start' })}
        attention={attention}
        onToggle={toggle}
        onDelete={setKeyToDelete}
        onAdd={add}
      />
      <div ref={detail} className="flex min-w-0 flex-1">
        <ProviderDetail
          key={activeKey}
          settings={settings}
          attention={attention?.key === activeKey ? attention : undefined}
          focusSoon={focusSoon}
          addModelRef={addModelRef}
          onAddModel={() => setForm(emptyModelForm)}
          onEditModel={model => setForm(openModelForm(model))}
          onDeleteModel={id => {
            settings.deleteModel(id);
            // The focused delete button vanishes with its row, so keyboard users would otherwise
            // lose their place.
            addModelRef.current?.focus();
          }}
        />
      </div>

      {testResult && <TestResultDialog result={testResult} onClose={settings.closeTestResult} />}
      {form && <ModelEditorDialog initialForm={form} onSave={settings.saveModel} onClose={() => setForm(undefined)} />}
      {keyToDelete && providers[keyToDelete] && (
        <DeleteProviderConfirmDialog
          providerKey={keyToDelete}
          provider={providers[keyToDelete]}
          onCancel={() => setKeyToDelete(undefined)}
          onConfirm={() => {
            // Closes the dialog first. The handler still holds the old key in its closure, so the
            // deletion below gets the right one.
            setKeyToDelete(undefined);
            settings.deleteCustom(keyToDelete);
          }}
        />
      )}
    </div>
  );
}
