import { parseUrl } from '@shared/url';

const PROXY_URL_KEYS = ['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY'];
const PROXY_ENV_KEYS = [...PROXY_URL_KEYS, 'no_proxy', 'NO_PROXY'];

const DEFAULT_PROXY_RESOLUTION_TARGETS = [
  'https://api.openai.com',
  'https://api.anthropic.com',
  'https://generativelanguage.googleapis.com',
  'https://openrouter.ai',
];

const SCHEME_OF_RULE: Record<string, string> = {
  PROXY: 'http',
  HTTP: 'http',
  HTTPS: 'https',
  SOCKS: 'socks5',
  SOCKS5: 'socks5',
  SOCKS4: 'socks4',
};

/** Returns the proxy URL of a rule, or null. */
export function parseProxyRule(rule: string): string | null {
  const text = rule.trim();
  const typed = text.match(/^(PROXY|HTTP|HTTPS|SOCKS|SOCKS4|SOCKS5)\s+([\w.-]+:\d+)$/i);
  if (typed) return `${SCHEME_OF_RULE[typed[1]!.toUpperCase()]}://${typed[2]}`;
  const url = text.match(/^(https?|socks[45]?):\/\/([\w.-]+:\d+)\/?$/i);
  return url ? `${url[1]!.toLowerCase()}://${url[2]}` : null;
}

/**
 * Node.js requires a scheme in proxy addresses, unlike many other programs. Returns the variables that have to be
 * changed.
 */
export function completeProxyVariables(env: Record<string, string>): Record<string, string> {
  const bare = PROXY_URL_KEYS.filter(key => env[key]?.trim() && !env[key].includes('://'));
  return Object.fromEntries(bare.map(key => [key, `http://${env[key]!.trim()}`]));
}

export interface ProxyResolver {
  isReady(): boolean;
  resolveProxy(url: string): Promise<string>;
}

/** Passes the system's proxy on in environment variables, and restores the original ones when it is switched off. */
export class SystemProxy {
  private readonly originalEnv: Record<string, string | undefined>;
  private enabled = false;
  private activeUrl: string | null = null;

  constructor(
    private readonly resolver: ProxyResolver,
    private readonly env: NodeJS.ProcessEnv = process.env,
  ) {
    this.originalEnv = Object.fromEntries(PROXY_ENV_KEYS.map(key => [key, env[key]]));
  }

  isSystemProxyEnabled(): boolean {
    return this.enabled;
  }

  setSystemProxyEnabled(enabled: boolean): void {
    this.enabled = enabled;
  }

  getActiveSystemProxyUrl(): string | null {
    return this.activeUrl;
  }

  restoreOriginalProxyEnv(): void {
    for (const key of PROXY_ENV_KEYS) this.setEnv(key, this.originalEnv[key]);
    this.activeUrl = null;
  }

  /** Sets the variables that child processes inherit. Null restores the original ones. */
  applySystemProxyEnv(url: string | null): void {
    this.restoreOriginalProxyEnv();
    this.activeUrl = url;
    if (!url) return;
    // The system does not report passwords. The user's own variable for the same proxy may contain one.
    const own = Object.values(this.originalEnv).find(
      address => address && parseUrl(address)?.host === parseUrl(url)?.host,
    );
    for (const key of PROXY_URL_KEYS) this.setEnv(key, own ?? url);
  }

  async resolveSystemProxyUrl(targetUrl: string): Promise<string | null> {
    if (!this.resolver.isReady()) return null;
    try {
      const rules = (await this.resolver.resolveProxy(targetUrl)).split(';');
      return rules.map(parseProxyRule).find(url => url !== null) ?? null;
    } catch (error) {
      console.error('Failed to resolve system proxy:', error);
      return null;
    }
  }

  /** Returns the proxy of the first target that has one. */
  async resolveSystemProxyUrlForTargets(targets = DEFAULT_PROXY_RESOLUTION_TARGETS) {
    for (const targetUrl of targets) {
      const proxyUrl = await this.resolveSystemProxyUrl(targetUrl);
      if (proxyUrl) return { proxyUrl, targetUrl };
    }
    return { proxyUrl: null, targetUrl: null };
  }

  /** Adds the system's proxy to an environment that has none. */
  async injectSystemProxyForSubprocess(env: Record<string, string>): Promise<void> {
    if (PROXY_URL_KEYS.some(key => env[key]) || !this.enabled) return;
    const { proxyUrl, targetUrl } = await this.resolveSystemProxyUrlForTargets();
    if (!proxyUrl) return;
    for (const key of PROXY_URL_KEYS) env[key] = proxyUrl;
    console.log(`[CoworkUtil] system proxy for children, found through ${targetUrl}: ${proxyUrl}`);
  }

  private setEnv(key: string, value: string | undefined): void {
    if (value) this.env[key] = value;
    else delete this.env[key];
  }
}
