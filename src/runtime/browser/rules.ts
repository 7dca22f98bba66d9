import { isIP } from 'node:net';

/** The section `browser` of the configuration. */
export interface BrowserConfig {
  enabled?: boolean;
  evaluateEnabled?: boolean;
  headless?: boolean;
  extraArgs?: string[];
  ssrfPolicy?: {
    dangerouslyAllowPrivateNetwork?: boolean;
    allowedHostnames?: string[];
    hostnameAllowlist?: string[];
    blockedHostnames?: string[];
  };
}

const PROXY_ARGUMENT = '--proxy-server=';

/** What the user's settings say about the hosts that the browser may reach. */
export class NetworkRules {
  readonly isStrict: boolean;
  /** The next proxy on the way to the web. */
  readonly proxy: string | undefined;
  private readonly blocked: readonly string[];
  private readonly allowed: readonly string[];
  private readonly maybePrivate: readonly string[];

  constructor({ ssrfPolicy = {}, extraArgs = [] }: BrowserConfig) {
    this.isStrict = ssrfPolicy.dangerouslyAllowPrivateNetwork === false;
    this.proxy = extraArgs.find(arg => arg.startsWith(PROXY_ARGUMENT))?.slice(PROXY_ARGUMENT.length);
    this.blocked = (ssrfPolicy.blockedHostnames ?? []).map(plain);
    this.allowed = (ssrfPolicy.hostnameAllowlist ?? []).map(plain);
    this.maybePrivate = (ssrfPolicy.allowedHostnames ?? []).map(plain);
  }

  /** Without this, nothing has to stand between the browser and the web. */
  get needsProxy(): boolean {
    return this.isStrict || !!this.proxy;
  }

  /** Returns why a host can't be reached, naming the setting. */
  refusalOf(host: string): string | undefined {
    const name = plain(host);
    if (this.blocked.some(entry => covers(entry, name))) {
      return `${host} is blocked in the settings, under "Browser".`;
    }
    if (this.isStrict && this.allowed.length > 0 && !this.allowed.some(entry => covers(entry, name))) {
      return `${host} is not among the hosts that the settings allow, under "Browser".`;
    }
    return undefined;
  }

  mayBePrivate(host: string): boolean {
    return !this.isStrict || this.maybePrivate.some(entry => covers(entry, plain(host)));
  }

  /** For a browser that resolves names itself. */
  get resolverRules(): string {
    const names = this.blocked.flatMap(entry =>
      entry.startsWith('*.') || isIP(entry) ? [entry] : [entry, `www.${entry}`],
    );
    return names.map(name => `MAP ${isIP(name) === 6 ? `[${name}]` : name} ~NOTFOUND`).join(',');
  }
}

/** A leading "www." makes no difference, because the settings add it to some names. */
const plain = (host: string) =>
  host
    .toLowerCase()
    .replace(/^\[|\]$|\.$/g, '')
    .replace(/^www\.(?=.+\.)/, '');

const covers = (entry: string, host: string) =>
  entry.startsWith('*.') ? host.endsWith(entry.slice(1)) : host === entry;
