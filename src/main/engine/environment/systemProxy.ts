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

/** The proxy URL that one rule of the system's answer means, if any. */
export function parseProxyRule(rule: string): string | null {
  const text = rule.trim();
  const typed = text.match(/^(PROXY|HTTP|HTTPS|SOCKS|SOCKS4|SOCKS5)\s+([\w.-]+:\d+)$/i);
  if (typed) return `${SCHEME_OF_RULE[typed[1]!.toUpperCase()]}://${typed[2]}`;
  const url = text.match(/^(https?|socks[45]?):\/\/([\w.-]+:\d+)\/?$/i);
  return url ? `${url[1]!.toLowerCase()}://${url[2]}` : null;
}

/** "127.0.0.1:7890" is a proxy to many programs, but no address to Node.js. Gives the variables that need a scheme. */
export function completeProxyVariables(env: Record<string, string>): Record<string, string> {
  const bare = PROXY_URL_KEYS.filter(key => env[key]?.trim() && !env[key].includes('://'));
  return Object.fromEntries(bare.map(key => [key, `http://${env[key]!.trim()}`]));
}

export interface ProxyResolver {
  isReady(): boolean;
  resolveProxy(url: string): Promise<string>;
}

/** Follows the system's proxy settings, and gives the user's own environment back when it stops to. */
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

  /** Children inherit the variables; without a URL they get what this process was started with. */
  applySystemProxyEnv(url: string | null): void {
    this.restoreOriginalProxyEnv();
    this.activeUrl = url;
    if (!url) return;
    // The system's answer names no password. The user's own address of the same proxy may have one.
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

  /** The first target that is reached through a proxy decides. */
  async resolveSystemProxyUrlForTargets(targets = DEFAULT_PROXY_RESOLUTION_TARGETS) {
    for (const targetUrl of targets) {
      const proxyUrl = await this.resolveSystemProxyUrl(targetUrl);
      if (proxyUrl) return { proxyUrl, targetUrl };
    }
    return { proxyUrl: null, targetUrl: null };
  }

  /** Gives a child the system's proxy, unless its environment names one already. */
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
