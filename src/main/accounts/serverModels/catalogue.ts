/*
 * Fetches the models available to the signed-in account, stores them in ServerModels and brings
 * the runtime's configuration in line. Each load goes through refresh, which requests the list,
 * checks that the sign-in is still the same and only then replaces what is stored. An ordinary
 * load then syncs the configuration if something changed or is missing, a load before a run
 * insists on the sync, and the startup warmup skips it. A failed request leaves the stored models
 * as they were.
 */
import { once } from 'node:events';
import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from '@main/engine/types';
import { sanitizeUrlForLog } from '@main/ground/logSanitizer';
import type { ServerModels } from '@main/providers/types';
import type { ServerModelItem, ServerModelMetadata } from '@shared/accounts/serverModels';
import { AuthSessionChangeReason } from '@shared/accounts/session';
import { recordOf } from '@shared/json';
import type { Accounts } from '../types';
import { syncServerModelConfigIfNeeded } from './configSync';
import { readServerModelItems } from './readItems';
import { buildServerModelCapabilityHeaders } from './requestHeaders';

const REQUEST_TIMEOUT_MS = 15_000;
const WARMUP_TIMEOUT_MS = 5_000;

export interface ServerModelCatalogueDeps {
  accounts: Pick<
    Accounts,
    'getAccessToken' | 'fetchWithAuth' | 'appendKeyfromQuery' | 'getServerBaseUrl' | 'getSessionNumber'
  >;
  models: ServerModels;
  clientVersion: string;
  openClawConfigHasServerModels(modelIds: string[]): boolean;
  syncOpenClawConfig(options: OpenClawConfigApplyOptions): Promise<OpenClawConfigApplyResult>;
}

interface LoadOptions {
  /** Shown in the log of the engine. */
  reason: string;
  /** Writes the runtime's configuration even if nothing has changed, and fails if that fails. */
  awaitConfigSync?: boolean;
}

/** Keeps the list of the account's models, here and in the runtime's configuration. */
export class ServerModelCatalogue {
  /**
   * Holds the refresh that is under way for runs, and null when there is none.
   */
  private pendingPreflightRefresh: Promise<unknown> | null = null;

  constructor(private readonly deps: ServerModelCatalogueDeps) {}

  /** Loads the list before the runtime's configuration is written, so that this happens only once. Never throws. */
  async runStartupCacheWarmup(): Promise<void> {
    // These two are called without their object, so an implementation must not depend on "this".
    const { getServerBaseUrl, getAccessToken } = this.deps.accounts;
    // Without a service address or an access token there is nothing to load, and startup goes on
    // at once.
    if (!getServerBaseUrl() || !getAccessToken()) return;
    try {
      // The signal is used twice: it goes to the request and also feeds the race below. The wait
      // thus ends after 5,000 ms even if work before the request does not heed the signal.
      const limit = AbortSignal.timeout(WARMUP_TIMEOUT_MS);
      // Renewing the access token can take longer than the request itself.
      const expired = once(limit, 'abort').then(() => limit.throwIfAborted());
      // This calls refresh directly, because loadAvailableServerModels would also sync the
      // configuration.
      const loaded = this.refresh(limit).then(({ items }) => {
        console.log(`[Main] startup cache warmup: loaded ${items.length} server models`);
      });
      // The race handles both promises, so a rejection that comes after the race is decided does
      // not surface as unhandled.
      await Promise.race([loaded, expired]);
    } catch (error) {
      console.debug('[Main] startup cache warmup: models fetch failed (non-fatal):', error);
    }
  }

  async loadAvailableServerModels({ reason, awaitConfigSync = false }: LoadOptions): Promise<ServerModelMetadata[]> {
    const { items, metadataChanged } = await this.refresh(AbortSignal.timeout(REQUEST_TIMEOUT_MS));
    // Any one of the three is enough for a sync. If the same list arrives twice but the file lacks
    // one of its ids, metadataChanged is false and the missing model still triggers it.
    const change = {
      forceConfigSync: awaitConfigSync,
      metadataChanged,
      modelsMissingFromConfig: !this.deps.openClawConfigHasServerModels(items.map(({ modelId }) => modelId)),
    };
    const sync = () => {
      console.log(`[Auth:getModels] syncing OpenClaw config for ${items.length} server model(s):`, change);
      return this.sync(reason);
    };
    const synced = syncServerModelConfigIfNeeded({ ...change, sync });
    // Only a caller that asked to wait sees a failed sync as an error. For others it is logged,
    // and they get their models without waiting for the file.
    if (awaitConfigSync) await synced;
    else {
      synced.catch(error =>
        console.warn('[Auth:getModels] failed to sync OpenClaw config after loading server models:', error),
      );
    }
    return items;
  }

  /** Loads the list before a run that depends on it. Runs that start together share one load. */
  refreshServerModelsForRunPreflight(): Promise<unknown> {
    // The promise is cleared on success and on failure, so a failed refresh is not handed to later
    // runs; the next one loads again.
    this.pendingPreflightRefresh ??= this.loadAvailableServerModels({
      reason: 'server-model-run-preflight',
      awaitConfigSync: true,
    }).finally(() => {
      this.pendingPreflightRefresh = null;
    });
    return this.pendingPreflightRefresh;
  }

  /** Forgets the models of an account that is signed out. */
  clear(reason: AuthSessionChangeReason) {
    // The stored models are gone as soon as this method returns, while the configuration is
    // brought up to date in the background.
    this.deps.models.clearServerModelMetadata();
    // A rejected refresh gives "auth-session-expired-server-models-cleared" as the reason; other
    // causes, such as a logout by the user, give "auth-logout-server-models-cleared".
    const cause = reason === AuthSessionChangeReason.RefreshRejected ? 'auth-session-expired' : 'auth-logout';
    void this.sync(`${cause}-server-models-cleared`).then(({ success, error }) => {
      if (!success) console.warn('[Auth] failed to sync OpenClaw config after auth cleanup:', error);
    });
  }

  private async refresh(signal: AbortSignal): Promise<{ items: ServerModelMetadata[]; metadataChanged: boolean }> {
    const { accounts, models } = this.deps;
    // The number is taken before the request and compared after it. If it goes from 1 to 2
    // meanwhile, the list is thrown away before it can replace the models of the new sign-in.
    const session = accounts.getSessionNumber();
    const items = await this.request(signal);
    if (session !== accounts.getSessionNumber()) throw new Error('These models belong to an earlier sign-in.');
    const metadataChanged = models.updateServerModelMetadata(items);
    // What is known of a model's family counts more than what the service says.
    return { items: models.getAllServerModelMetadata(), metadataChanged };
  }

  private async request(signal: AbortSignal): Promise<ServerModelItem[]> {
    const { accounts, clientVersion } = this.deps;
    const base = accounts.getServerBaseUrl();
    if (!base) throw new Error('There is no account service.');
    const url = accounts.appendKeyfromQuery(`${base}/api/models/available`);
    console.log(`[Auth:getModels] requesting available models at ${sanitizeUrlForLog(url)}`);
    const response = await accounts.fetchWithAuth(url, {
      headers: buildServerModelCapabilityHeaders(clientVersion),
      signal,
    });
    console.log('[Auth:getModels] Response status:', response.status);
    // The status is checked before the body is read, so an error page is reported by its status
    // and not as broken JSON.
    if (!response.ok) throw new Error(`Server model request failed with HTTP ${response.status}.`);
    const answer: unknown = await response.json();
    console.log('[Auth:getModels] Response data:', JSON.stringify(answer).slice(0, 500));
    const { code, message, data } = recordOf(answer);
    // Success takes both a code of 0 and an array. A code of 7 with the message "No" fails with
    // "No", while code 0 with an object as data and no message fails with the general text.
    if (code === 0 && Array.isArray(data)) return readServerModelItems(data);
    throw new Error((typeof message === 'string' && message) || 'Server model response is invalid.');
  }

  /**
   * Each sync from this class asks that a running gateway not be restarted.
   */
  private sync(reason: string): Promise<OpenClawConfigApplyResult> {
    return this.deps.syncOpenClawConfig({ reason, restartGatewayIfRunning: false });
  }
}
