/*
 * Keeps the provider settings while the user edits them and brings them into the config. Two
 * copies are held: `providers` is what the user sees and edits, `opened` is what counts as stored,
 * and any difference between them is a pending change for the dialog's "Save". Deletions, passed
 * tests and some sign-ins do not wait for that: they write one provider through `storeProviders`
 * and then update `opened` for that key alone, so other edits stay pending.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { isSameJson } from '@shared/json';
import { ProviderName } from '@shared/providers';
import { reportAnalytics } from '@window/services/analytics';
import { configService } from '@window/services/config';
import { t, useLanguage } from '@window/services/i18n';
import { getDefaultActiveProvider, getDefaultProviders } from '@window/services/providers/defaults';
import { onWindowEvent } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { useEffect, useRef, useState } from 'react';
import { usePendingChange, useSettingsDialog } from '../page';
import { describeSaveFailure } from '../saveFailure';
import { buildModel, type ModelForm, putModel } from './rules/modelForm';
import {
  changeProvider,
  chooseActiveProvider,
  chooseRemainingProvider,
  emptyCustomProvider,
  findFreeCustomKey,
  keepDefaultModelUsable,
  layChangesOver,
  listShownProviders,
  type ProviderField,
  type Providers,
  setUpProviders,
  switchOffWithoutAccess,
  switchOnFirstKeys,
} from './rules/providerTable';
import { buildCustomModelSettingsAnalyticsSummary } from './rules/settingsSummary';
import { useSignIns } from './signIn/useSignIns';
import { type TestResult, testConnection } from './testConnection';

export type ProviderSettings = ReturnType<typeof useProviderSettings>;

/** The editable copy of the providers. Most changes are stored only by "Save". */
export function useProviderSettings() {
  const { fail, clearBanners } = useSettingsDialog();
  const language = useLanguage();
  const hasCodingPlan = useAppSelector(({ auth }) => auth.service !== null);
  const listShown = (all: Providers, activeKey?: string) => listShownProviders(all, language, hasCodingPlan, activeKey);
  const [initial] = useState(() =>
    setUpProviders(configService.getConfig().providers ?? {}, getDefaultProviders(t('modelSuffixSecure'))),
  );
  /** The stored state as last known here, to tell what the user has changed. */
  const [opened, setOpened] = useState(initial);
  // Both copies start as the same object, so what `setUpProviders` made of the config does not
  // count as a change by the user.
  const [providers, setProviders] = useState(initial);
  // The config listener is set up once and `test` goes on after a wait, so both would otherwise
  // read the providers of an old render.
  const latest = useRef(providers);
  latest.current = providers;
  const [activeKey, setActiveKey] = useState(() =>
    chooseActiveProvider(initial, listShown(initial), getDefaultActiveProvider()),
  );
  const [isTesting, setIsTesting] = useState(false);
  const [testResult, setTestResult] = useState<TestResult>();

  const shown = listShown(providers, activeKey);
  const active = providers[activeKey]!;

  // A key that is gone is left alone, so a sign-in that ends after its provider was deleted does
  // not bring it back into this copy.
  const change = (key: string, next: (provider: ProviderConfig) => ProviderConfig) =>
    setProviders(all => (all[key] ? { ...all, [key]: next(all[key]) } : all));

  /** Stores one provider at once. Other changes still wait for "Save". */
  const store = async (key: string, next: (provider: ProviderConfig) => ProviderConfig) => {
    try {
      // `next` runs on the stored provider and again on the one in `opened`, so it has to make the
      // same change each time. If the user has typed a new address and then signs in, the address
      // is in neither of them and goes on waiting.
      await storeProviders(stored => ({ ...stored, [key]: next(stored[key]!) }));
      // Reached only after the write succeeded; until then `opened` keeps the old state.
      setOpened(known => ({ ...known, [key]: next(known[key]!) }));
    } catch (error) {
      fail(describeSaveFailure(error));
    }
  };

  const signIns = useSignIns(async (key, next, isAtOnce) => {
    change(key, next);
    if (isAtOnce) await store(key, next);
  });

  // The page of the coding plan stores its provider itself.
  useEffect(
    () =>
      onWindowEvent('config-updated', () => {
        const key = ProviderName.KelvraCoding;
        const stored = setUpProviders(configService.getConfig().providers ?? {}, {})[key];
        // Only a new token id counts. Any other config update returns here, so it neither
        // overwrites unsaved edits nor moves the selection.
        if (!stored || stored.codingPlanTokenId === latest.current[key]?.codingPlanTokenId) return;
        // Both copies take the stored provider, so it does not show up as an unsaved change.
        setOpened(known => ({ ...known, [key]: stored }));
        setProviders(all => ({ ...all, [key]: stored }));
        setActiveKey(key);
      }),
    [],
  );

  usePendingChange(!isSameJson(providers, opened), async () => {
    const saved = switchOnFirstKeys(opened, switchOffWithoutAccess(providers));
    // A failed write throws before `setOpened`, so the changes go on waiting.
    await storeProviders(stored => layChangesOver(stored, opened, saved));
    setOpened(saved);
    // An edit made during the write has replaced `providers`; that newer copy is kept and still
    // differs from `opened`.
    setProviders(now => (now === providers ? saved : now));
  });

  return {
    providers,
    shown,
    activeKey,
    active,
    signIns,
    isTesting,
    testResult,

    select: setActiveKey,
    closeTestResult: () => setTestResult(undefined),

    changeField: (field: ProviderField, value: string) =>
      change(activeKey, provider => changeProvider(activeKey, provider, field, value)),

    /** Call this only for a provider that has its key. */
    toggle: (key: string) => change(key, provider => ({ ...provider, enabled: !provider.enabled })),

    /** Returns the new provider's key, or nothing when all places are taken. */
    addCustom: (): string | undefined => {
      const key = findFreeCustomKey(providers);
      if (!key) return undefined;
      setProviders({ ...providers, [key]: emptyCustomProvider() });
      setActiveKey(key);
      return key;
    },

    /** The imported providers wait for "Save" like any other change. */
    takeImported: (imported: Providers) => {
      setProviders(all => ({ ...all, ...imported }));
      setTestResult(undefined);
    },

    /** Stores the deletion at once. Other changes still wait for "Save". */
    deleteCustom: async (key: string) => {
      const remaining = omit(providers, key);
      setProviders(remaining);
      // `active` is read from `providers` by this key, so it must not go on naming the deleted
      // provider.
      if (key === activeKey) setActiveKey(chooseRemainingProvider(remaining, listShown(remaining)));
      try {
        await storeProviders(stored => omit(stored, key));
        setOpened(known => omit(known, key));
      } catch (error) {
        // A provider that `opened` knew is still in there, so its deletion now counts as a pending
        // change.
        console.error('[Settings] failed to persist custom provider deletion:', error);
      }
    },

    /** Returns an error text if the form is not valid. */
    saveModel: (form: ModelForm): string | undefined => {
      const built = buildModel(activeKey, active, form);
      if ('error' in built) return built.error;
      change(activeKey, provider => ({ ...provider, models: putModel(provider.models, built.model, form.editedId) }));
      return undefined;
    },
    deleteModel: (id: string) =>
      change(activeKey, provider => ({ ...provider, models: provider.models?.filter(model => model.id !== id) })),

    /** Enables and stores the provider after a successful test, even if the settings were closed meanwhile. */
    test: async () => {
      if (isTesting) return;
      // Held fast because the user can turn to another provider or edit this one during the
      // request.
      const [key, tested] = [activeKey, active];
      setTestResult(undefined);
      setIsTesting(true);
      const result = await testConnection(key, tested);
      setIsTesting(false);
      setTestResult(result);
      if (!result.success || !latest.current[key]) return; // it may have been deleted meanwhile
      clearBanners();
      // Only the switch changes in the editable copy, while the store below takes the provider as
      // it was tested. A field edited during the test therefore stays a pending change.
      change(key, provider => ({ ...provider, enabled: true }));
      await store(key, () => ({ ...tested, enabled: true }));
    },
  };
}

/**
 * Gives a new object even when the key is absent, so `storeProviders` still writes then.
 */
function omit(providers: Providers, key: string): Providers {
  return Object.fromEntries(Object.entries(providers).filter(([name]) => name !== key));
}

/** Stores what `change` makes of the providers as they are stored now. */
async function storeProviders(change: (stored: Providers) => Providers) {
  let summary: ReturnType<typeof buildCustomModelSettingsAnalyticsSummary>;
  await configService.updateConfig(stored => {
    const before = stored.providers ?? {};
    const providers = change(before);
    if (providers === before) return {};
    summary = buildCustomModelSettingsAnalyticsSummary(before, providers);
    return { providers, model: keepDefaultModelUsable(stored.model, providers) };
  });
  // Unset when `change` returned its argument. A failed update throws before this, so it is not
  // reported as saved.
  if (!summary) return;
  reportAnalytics({ action: 'vudizizad_custom_model_settings_saved', source: 'model_settings', ...summary });
}
