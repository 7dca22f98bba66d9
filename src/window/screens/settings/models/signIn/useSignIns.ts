import type { ProviderConfig } from '@shared/app/appConfig';
import type { ProgramServices } from '@shared/app/bridge';
import { errorText } from '@shared/errorText';
import { ProviderAuthType } from '@shared/providers';
import { configService } from '@window/services/config';
import { getLanguage } from '@window/services/i18n';
import { useEffect, useRef, useState } from 'react';
import { describeFailure } from './describeFailure';
import type { DeviceCode, ProviderSignIn, Region } from './providerSignIn';
import { SIGN_INS } from './signIns';

export type SignInPhase =
  | { kind: 'idle' }
  /** The user is expected in the browser, on the page with this address. */
  | { kind: 'pending'; address?: string }
  | ({ kind: 'device_code' } & DeviceCode)
  | { kind: 'error'; message: string };

const IDLE: SignInPhase = { kind: 'idle' };

export const isRunning = (phase: SignInPhase) => phase.kind === 'pending' || phase.kind === 'device_code';

export const getUsualRegion = (): Region => (getLanguage() === 'zh' ? 'cn' : 'global');

type Change = (provider: ProviderConfig) => ProviderConfig;
/** Changes a provider's settings, and stores the change if it must not wait for "Save". */
export type ChangeProvider = (key: string, next: Change, isAtOnce: boolean) => Promise<void>;

export type SignIns = ReturnType<typeof useSignIns>;

/** A sign-in goes on while the user looks at other providers. It ends when the settings are closed. */
export function useSignIns(change: ChangeProvider) {
  const [services, setServices] = useState<ProgramServices>();
  const [phases, setPhases] = useState<Partial<Record<string, SignInPhase>>>({});
  const running = useRef(new Map<string, AbortController>());
  const unsaved = useRef(new Set<string>());

  useEffect(() => {
    const { getServices } = window.desktopBridge.appInfo;
    getServices().then(setServices, error => console.warn('[Settings] failed to read the services:', error));
    return () => {
      for (const controller of running.current.values()) controller.abort();
      for (const key of unsaved.current) {
        // The user may have discarded the sign-in together with other changes.
        const isStored = configService.getConfig().providers?.[key]?.authType === ProviderAuthType.OAuth;
        if (!isStored) SIGN_INS[key]!.signOut().catch(error => console.warn('[Settings] failed to sign out:', error));
      }
    };
  }, []);

  const show = (key: string, phase: SignInPhase) => setPhases(all => ({ ...all, [key]: phase }));
  const getPhase = (key: string) => phases[key] ?? IDLE;
  /** Returns nothing if the provider can only be used with a key. */
  const find = (key: string): ProviderSignIn | undefined => {
    const signIn = SIGN_INS[key];
    return services && signIn?.isOffered(services) ? signIn : undefined;
  };

  const signIn = async (key: string, region = getUsualRegion()) => {
    if (running.current.has(key)) return;
    const { signIn, storesAtOnce } = SIGN_INS[key]!;
    const controller = new AbortController();
    running.current.set(key, controller);
    const isCurrent = () => running.current.get(key) === controller;
    const showCode = (code: DeviceCode) => isCurrent() && show(key, { kind: 'device_code', ...code });
    const showPage = (address: string) =>
      isCurrent() &&
      setPhases(all => (all[key]?.kind === 'pending' ? { ...all, [key]: { kind: 'pending', address } } : all));
    let end = IDLE;
    show(key, { kind: 'pending' });
    try {
      const settings = await signIn({ services: services!, region, signal: controller.signal, showCode, showPage });
      if (!storesAtOnce.signIn) unsaved.current.add(key);
      const enter: Change = provider => ({ ...provider, ...settings, enabled: true, authType: ProviderAuthType.OAuth });
      await change(key, enter, storesAtOnce.signIn);
    } catch (error) {
      end = { kind: 'error', message: describeFailure(errorText(error)) };
    }
    if (!isCurrent()) return;
    running.current.delete(key);
    show(key, end);
  };
  const stop = (key: string) => {
    running.current.get(key)?.abort();
    running.current.delete(key);
  };

  return {
    find,
    getPhase,

    /** Whether the provider is used with an account, or would be once it is enabled. */
    isByAccount(key: string, { authType }: ProviderConfig): boolean {
      const signIn = find(key);
      if (!signIn) return false;
      if (!signIn.takesKey || authType === ProviderAuthType.OAuth || getPhase(key).kind !== 'idle') return true;
      return signIn.isUsual && authType !== ProviderAuthType.ApiKey;
    },

    signIn,

    cancel(key: string) {
      stop(key);
      show(key, IDLE);
    },

    /** For a user who has closed the page. */
    restart(key: string, region: Region) {
      stop(key);
      return signIn(key, region);
    },

    /** Uses the provider with a key from now on. The user stays signed in. */
    async chooseKey(key: string, { authType }: ProviderConfig) {
      show(key, IDLE);
      if (authType !== ProviderAuthType.OAuth && !SIGN_INS[key]!.isUsual) return;
      await change(key, provider => ({ ...provider, authType: ProviderAuthType.ApiKey }), false);
    },

    /** Returns to an account that the user is still signed in to. Returns whether there is one. */
    async resume(key: string, provider: ProviderConfig): Promise<boolean> {
      const status = await SIGN_INS[key]!.getStatus(provider).catch(() => undefined);
      if (!status?.loggedIn) return false;
      await change(key, entry => ({ ...entry, enabled: true, authType: ProviderAuthType.OAuth }), false);
      return true;
    },

    async signOut(key: string) {
      const { signOut, withoutAccount, storesAtOnce } = SIGN_INS[key]!;
      try {
        await signOut();
        await change(key, withoutAccount, storesAtOnce.signOut);
        show(key, IDLE);
      } catch (error) {
        console.error(`[Settings] ${SIGN_INS[key]!.account} sign-out failed:`, error);
        show(key, { kind: 'error', message: describeFailure(errorText(error)) });
      }
    },
  };
}
