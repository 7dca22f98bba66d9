/*
 * Turns the stored settings and the user's sign-ins into the address, key, model and format that
 * requests need. One path matches a single provider to the chosen model. It then returns either an
 * address the program can call directly, going through the proxy for OpenAI formats, or the
 * provider's own address for the runtime. The other path walks through all enabled providers and
 * collects their access data or keys. Failures on the first path come back as a result with an
 * error; on the second, unusable providers are left out.
 */
import type { AccountAccess } from '@main/accounts/types';
import { gwDiagTs } from '@main/ground/localTime';
import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import { errorText } from '@shared/errorText';
import { ProviderAuthType, ProviderName } from '@shared/providers';
import type { CoworkOpenAICompatProxy } from './compatProxy';
import {
  getServerProxyBaseURL,
  type ProviderMatch,
  resolveEndpoint,
  resolveMatchedProvider,
  shouldUseMinimaxOAuth,
  shouldUseOpenAICodexOAuth,
  shouldUseXaiOAuth,
} from './matchProvider';
import type { ServerModels } from './serverModels';
import {
  LOCAL_API_KEY_PLACEHOLDER,
  normalizeProviderModels,
  providerRequiresApiKey,
  readStoredProviders,
  resolveStoredProviderApiKey,
  type StoredProvider,
} from './storedProviders';
import type { ApiConfigResolution, EnabledProviderConfig, ProviderSourceEntry } from './types';

/**
 * Used for a signed-in provider whose settings hold no address.
 */
const OPENAI_BASE_URL = 'https://api.openai.com/v1';
const XAI_BASE_URL = 'https://api.x.ai/v1';

/**
 * Turns each character other than a letter or digit into an underscore: lm-studio becomes
 * LM_STUDIO and custom_2 becomes CUSTOM_2.
 */
const environmentName = (providerName: string) => providerName.toUpperCase().replace(/[^A-Z0-9]/g, '_');

const failed = (error: unknown) => ({
  config: null,
  error: errorText(error),
});

/** Finds provider, model, address and key for the current settings, which are read on every call. */
export class ApiConfigResolver {
  /**
   * Lasts as long as the resolver, so a problem that is solved and returns later is not logged
   * again.
   */
  private readonly reported = new Set<string>();

  constructor(
    private readonly store: { get(key: string): unknown },
    private readonly accounts: AccountAccess,
    readonly serverModels: ServerModels,
    private readonly proxy: CoworkOpenAICompatProxy,
  ) {}

  /** For the program's own requests. Providers with the OpenAI format are reached through the compatibility proxy. */
  resolveCurrentApiConfig(): ApiConfigResolution {
    try {
      const match = this.match();
      const key = this.keyOf(match.provider);
      const model = match.modelId;
      // This format needs no translation, so the provider is called directly with its own key.
      if (match.apiFormat === 'anthropic') {
        const config = { apiKey: effectiveKey(match, key), baseURL: match.baseURL, model, apiType: match.apiFormat };
        return { config, providerMetadata: match.metadata };
      }
      // Checked before configuring, so the caller gets a clear error and not an address that
      // nobody answers.
      if (!this.proxy.getCoworkOpenAICompatProxyStatus().running) {
        throw new Error('OpenAI compatibility proxy is not running.');
      }
      // The proxy is pointed at the provider before its address is given out. Each call sets
      // address, key and model again, so the latest call decides where the proxy forwards to.
      this.proxy.configureCoworkOpenAICompatProxy({
        baseURL: match.baseURL,
        apiKey: key || undefined,
        model,
        provider: match.provider.name,
      });
      const baseURL = this.proxy.getCoworkOpenAICompatProxyBaseURL();
      const token = this.proxy.getCoworkOpenAICompatProxyToken();
      if (!baseURL || !token) throw new Error('OpenAI compatibility proxy base URL is unavailable.');
      // The caller receives the proxy's token as its key; the provider's key was handed to the
      // proxy alone.
      return {
        config: { apiKey: token, baseURL, model, apiType: 'openai' },
        providerMetadata: match.metadata,
      };
    } catch (error) {
      return failed(error);
    }
  }

  /** Like `resolveCurrentApiConfig`, but with the provider's own address. Used for the runtime's configuration. */
  resolveRawApiConfig(): ApiConfigResolution {
    try {
      const match = this.match();
      const { config } = match.provider;
      // An empty token, from another provider or an unfinished sign-in, leaves the format, key and
      // address below at their usual values.
      const token = shouldUseMinimaxOAuth(match.provider) ? config.oauthAccessToken?.trim() : '';
      // A MiniMax sign-in speaks the Anthropic format, whatever the provider's settings say. Its
      // own oauthBaseUrl is then preferred, with the matched address as the fallback.
      const apiType = token ? 'anthropic' : match.apiFormat;
      const providerMetadata = { ...match.metadata, authType: config.authType };
      console.info(
        '[ClaudeSettings] resolved raw API config:',
        JSON.stringify({ ...providerMetadata, modelId: match.modelId, apiFormat: apiType }),
      );
      return {
        config: {
          apiKey: token || effectiveKey(match, this.keyOf(match.provider)),
          baseURL: (token && config.oauthBaseUrl?.trim()) || match.baseURL,
          model: match.modelId,
          apiType,
        },
        providerMetadata,
      };
    } catch (error) {
      // Logged at debug level only, since having no usable provider is an ordinary state, for
      // example before anything is set up.
      const failure = failed(error);
      console.debug(`[ClaudeSettings] resolveRawApiConfig: ${this.explain(failure.error)}`);
      return failure;
    }
  }

  getCurrentApiConfig() {
    return this.resolveCurrentApiConfig().config;
  }

  /** Returns all enabled and usable providers in stored order. */
  resolveAllEnabledProviderConfigs(): EnabledProviderConfig[] {
    return this.providers()
      .filter(({ name, config }) => config.enabled && name !== ProviderName.CrubelaiServer)
      .flatMap(provider => {
        // A provider without models is dropped before its key is looked up.
        const models = normalizeProviderModels(provider);
        const access = models.length ? this.accessTo(provider) : undefined;
        return access ? [{ providerName: provider.name, ...access, models }] : [];
      });
  }

  /** Returns the keys of all enabled providers by their environment variables. */
  resolveAllProviderApiKeys(): Record<string, string> {
    const keys: Record<string, string> = {};
    const accessToken = this.accounts.getAccessToken();
    // The account's token is handed out only when no token proxy has a port. With a port, SERVER
    // is left out.
    if (accessToken && this.accounts.getServerBaseUrl() && this.accounts.getOpenClawTokenProxyPort() === null) {
      keys.SERVER = accessToken;
    }
    for (const provider of this.providers()) {
      const { name, config } = provider;
      // These two sign-ins have no key to give, and a placeholder under their names would pass for
      // a real one.
      if (!config.enabled || shouldUseOpenAICodexOAuth(provider, this.accounts) || shouldUseXaiOAuth(provider))
        continue;
      const byToken = shouldUseMinimaxOAuth(provider);
      const key = byToken ? (config.oauthAccessToken?.trim() ?? '') : this.keyOf(provider);
      // A MiniMax sign-in without a token is skipped even though others may go without a key. A
      // local server such as lm-studio passes and gets the placeholder on the next line.
      if (!key && (byToken || providerRequiresApiKey(name))) continue;
      keys[environmentName(name)] = key || LOCAL_API_KEY_PLACEHOLDER;
    }
    // Only the names go into the log, never the keys.
    const names = Object.keys(keys).filter(name => name !== 'SERVER');
    console.info(
      `${gwDiagTs()} resolveAllProviderApiKeys: hasServer=${'SERVER' in keys} providers=[${names.join(',')}]`,
    );
    return keys;
  }

  /** Returns all providers in the settings. */
  listProviderSourceEntries(): ProviderSourceEntry[] {
    // Includes providers that are switched off. A blank displayName becomes undefined.
    return this.providers().map(({ name, config }) => ({
      providerName: name,
      codingPlanEnabled: Boolean(config.codingPlanEnabled),
      authType: config.authType,
      displayName: config.displayName?.trim() || undefined,
    }));
  }

  /** Returns the address for the models of the user's account, or null if the user is not signed in. */
  getServerProxyBaseURL(): string | null {
    return getServerProxyBaseURL(this.accounts);
  }

  /**
   * Returns undefined if the provider cannot be used as it is set up. The sign-ins are tried
   * before the plain key, so a key left over in the settings does not override a sign-in.
   */
  private accessTo(provider: StoredProvider): Omit<EnabledProviderConfig, 'providerName' | 'models'> | undefined {
    const { name, config } = provider;
    const signedIn = { authType: ProviderAuthType.OAuth, codingPlanEnabled: false };
    if (shouldUseMinimaxOAuth(provider)) {
      const apiKey = config.oauthAccessToken?.trim();
      const baseURL = config.oauthBaseUrl?.trim() || config.baseUrl.trim();
      // Needs both a token and an address, as there is no built-in address to fall back on.
      return apiKey && baseURL ? { baseURL, apiKey, apiType: 'anthropic', ...signedIn } : undefined;
    }
    if (shouldUseOpenAICodexOAuth(provider, this.accounts)) {
      // The empty key is intended: authType tells the caller that access comes from a sign-in.
      return { baseURL: config.baseUrl.trim() || OPENAI_BASE_URL, apiKey: '', apiType: 'openai', ...signedIn };
    }
    if (shouldUseXaiOAuth(provider)) {
      // Choosing this sign-in in the settings is not enough; the credential must also exist.
      if (!this.accounts.hasXaiOAuthCredential()) return undefined;
      return { baseURL: config.baseUrl.trim() || XAI_BASE_URL, apiKey: '', apiType: 'openai', ...signedIn };
    }
    const apiKey = this.keyOf(provider);
    const { baseURL, apiFormat } = resolveEndpoint(provider);
    // A missing key rules out only providers that need one. The others get the placeholder below.
    if (!baseURL || (!apiKey && providerRequiresApiKey(name))) return undefined;
    return {
      baseURL,
      apiKey: apiKey || LOCAL_API_KEY_PLACEHOLDER,
      apiType: apiFormat,
      authType: config.authType,
      codingPlanEnabled: Boolean(config.codingPlanEnabled),
    };
  }

  /** Describes the settings that caused an error, for the log. */
  private explain(error?: string): string {
    // Reads the settings once more, because the error may have come up before any provider was
    // matched.
    const appConfig = this.appConfig();
    if (!appConfig) return 'app_config not found in store';
    const { providers, model } = appConfig;
    return (
      `no matched provider, error=${error}, providers=[${Object.keys(providers ?? {})}], ` +
      `defaultModel=${model?.defaultModel}, defaultProvider=${model?.defaultModelProvider}`
    );
  }

  /**
   * Throws if nothing fits, so callers must catch. The two public methods for a single provider
   * do.
   */
  private match(): ProviderMatch {
    const appConfig = this.appConfig();
    if (!appConfig) throw new Error('Application config not found.');
    return resolveMatchedProvider(appConfig, this.accounts, this.serverModels, this.passOver);
  }

  private providers(): StoredProvider[] {
    // Without stored settings the list is empty, whereas match treats the same state as an error.
    return readStoredProviders(this.appConfig() ?? {}, this.passOver);
  }

  private appConfig() {
    // The cast checks nothing: the stored value may have any shape, so the code that reads the
    // providers has to cope with broken entries.
    return this.store.get(APP_CONFIG_KEY) as Partial<AppConfig> | undefined;
  }

  private keyOf(provider: StoredProvider): string {
    // The function is passed without its object, so an implementation must not rely on this.
    return resolveStoredProviderApiKey(provider, this.accounts.resolveCredentialRef);
  }

  /** Logs each problem only once, because the settings are read many times a minute. */
  private readonly passOver = (what: string) => {
    if (this.reported.has(what)) return;
    this.reported.add(what);
    console.warn(`[ClaudeSettings] Passed over ${what}.`);
  };
}

function effectiveKey(match: ProviderMatch, key: string): string {
  // Keeps an empty key empty where one is required, so its absence stays visible. A local server
  // gets the placeholder.
  return key || (providerRequiresApiKey(match.provider.name) ? '' : LOCAL_API_KEY_PLACEHOLDER);
}

/** Adds the variables for programs that use the Anthropic format. */
export function buildEnvForConfig(config: { baseURL: string; apiKey: string; model: string }): NodeJS.ProcessEnv {
  // The inherited variables come first, so these three replace any of the same name. The result is
  // a new object and process.env stays as it is.
  return {
    ...process.env,
    ANTHROPIC_BASE_URL: config.baseURL,
    ANTHROPIC_API_KEY: config.apiKey,
    ANTHROPIC_MODEL: config.model,
  };
}
