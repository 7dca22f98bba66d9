/*
 * Combines three conditions that follow the store with one that is remembered from the
 * configuration. A usable model, a task, or an account that is signed in or still loading makes
 * the answer false for as long as it lasts.
 */
import { AuthSessionStatus } from '@shared/accounts/session';
import type { AppConfig } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { configService } from '@window/services/config';
import { isModelAccessible } from '@window/services/models/model';
import { onWindowEvent } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';

/**
 * A disabled provider with the key 'k' counts as touched; one that is disabled and has only empty
 * credentials does not. Without providers the result is false.
 */
const hasTouchedProvider = ({ providers = {} }: Pick<AppConfig, 'providers'>): boolean =>
  Object.values(providers).some(
    ({ enabled, apiKey, oauthAccessToken, credentialRef }) =>
      enabled || [apiKey, oauthAccessToken, credentialRef].some(hasText),
  );

/** Whether the user has never set up a model. Someone who removes their last model still sees their tasks. */
export function useIsFresh(): boolean {
  const hasModel = useAppSelector(({ model }) => model.availableModels.some(isModelAccessible));
  const hasTasks = useAppSelector(({ cowork }) => cowork.sessions.length > 0);
  /** Also while it is not known yet. */
  const hasAccount = useAppSelector(
    ({ auth }) => auth.isLoading || auth.sessionStatus === AuthSessionStatus.Authenticated,
  );
  const [isUntouched, setIsUntouched] = useState(() => !hasTouchedProvider(configService.getConfig()));
  useEffect(() => {
    // Works in one direction only: once false, the flag stays false until the component unmounts,
    // even if the credentials are removed.
    const look = () => setIsUntouched(wasUntouched => wasUntouched && !hasTouchedProvider(configService.getConfig()));
    return onWindowEvent('config-updated', look);
  }, []);
  return !hasModel && !hasTasks && !hasAccount && isUntouched;
}
