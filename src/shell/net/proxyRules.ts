import { BlockList, isIP } from 'node:net';

/** Which proxy to use for which address. The system's settings and the environment are both converted to this form. */
export interface ProxyRules {
  http?: string;
  https?: string;
  /** Used for all other schemes (`all_proxy`). */
  other?: string;
  /** The address of a script that names the proxies. Then the other rules don't count. */
  file?: string;
  /** Hosts without a proxy: names, patterns starting with "." or "*.", networks, or "*" for all. */
  bypass: string[];
}

type Environment = Record<string, string | undefined>;

export function rulesOfEnvironment(environment: Environment): ProxyRules | undefined {
  const read = (name: string) => environment[name] || environment[name.toUpperCase()] || undefined;
  const rules = { http: read('http_proxy'), https: read('https_proxy'), other: read('all_proxy') };
  if (!rules.http && !rules.https && !rules.other) return undefined;
  const named = Object.fromEntries(Object.entries(rules).map(([kind, url]) => [kind, url && withScheme(url)]));
  return { ...named, bypass: splitList(read('no_proxy') ?? '') };
}

/** Parses the output of `gsettings list-recursively org.gnome.system.proxy`. */
export function rulesOfGnome(output: string): ProxyRules | undefined {
  const values = new Map<string, string>();
  for (const line of output.split('\n')) {
    const [schema, key, ...value] = line.split(' ');
    if (key) values.set(`${schema}.${key}`.replace('org.gnome.system.proxy.', ''), value.join(' '));
  }
  const file = values.get('autoconfig-url')?.replaceAll("'", '');
  if (values.get('mode') === "'auto'" && file) return { file, bypass: [] };
  if (values.get('mode') !== "'manual'") return undefined;
  const read = (kind: string, scheme: string) => {
    const host = values.get(`${kind}.host`)?.replaceAll("'", '');
    const port = Number(values.get(`${kind}.port`));
    return host && port ? `${scheme}://${host}:${port}` : undefined;
  };
  const bypass = [...(values.get('ignore-hosts') ?? '').matchAll(/'([^']+)'/g)].map(match => match[1]!);
  return { http: read('http', 'http'), https: read('https', 'http'), other: read('socks', 'socks5'), bypass };
}

/** Parses the output of `scutil --proxy`. */
export function rulesOfMac(output: string): ProxyRules | undefined {
  const file = /ProxyAutoConfigURLString : (\S+)/.exec(output)?.[1];
  if (file && output.includes('ProxyAutoConfigEnable : 1')) return { file, bypass: [] };
  const read = (kind: string, scheme: string) => {
    const value = (name: string) => new RegExp(`\\b${kind}${name} : (\\S+)`).exec(output)?.[1];
    return value('Enable') === '1' ? `${scheme}://${value('Proxy')}:${value('Port')}` : undefined;
  };
  const rules = { http: read('HTTP', 'http'), https: read('HTTPS', 'http'), other: read('SOCKS', 'socks5') };
  if (!rules.http && !rules.https && !rules.other) return undefined;
  const exceptions = /ExceptionsList : <array> \{([^}]*)\}/.exec(output)?.[1] ?? '';
  return { ...rules, bypass: [...exceptions.matchAll(/\d+ : (\S+)/g)].map(match => match[1]!) };
}

/** Parses the output of `reg query` for the user's Internet Settings. */
export function rulesOfWindows(output: string): ProxyRules | undefined {
  const read = (name: string) => new RegExp(`\\b${name}\\s+REG_\\w+\\s+(.+)`).exec(output)?.[1]?.trim();
  const file = read('AutoConfigURL');
  if (file) return { file, bypass: [] };
  const server = read('ProxyServer');
  if (Number(read('ProxyEnable')) !== 1 || !server) return undefined;
  const bypass = splitList(read('ProxyOverride') ?? '', ';');
  if (!server.includes('=')) return { other: withScheme(server), bypass };
  const named = new Map(splitList(server, ';').map(part => part.split('=', 2) as [string, string]));
  const of = (kind: string, scheme: string) => (named.has(kind) ? withScheme(named.get(kind)!, scheme) : undefined);
  return { http: of('http', 'http'), https: of('https', 'http'), other: of('socks', 'socks5'), bypass };
}

/** Returns undefined for a direct connection. */
export function chooseProxy(rules: ProxyRules | undefined, url: string): string | undefined {
  const { protocol, hostname, port } = new URL(url);
  if (!rules || isLoopback(hostname)) return undefined;
  const secure = protocol === 'https:' || protocol === 'wss:';
  const isNamed = (entry: string) => matchesHost(entry, hostname, port || (secure ? '443' : '80'));
  if (rules.bypass.some(isNamed)) return undefined;
  return (secure ? rules.https : rules.http) ?? rules.other;
}

const SCHEMES: Record<string, string> = { HTTPS: 'https', SOCKS: 'socks5', SOCKS5: 'socks5', SOCKS4: 'socks4' };

/** Reads what a proxy file answers, such as "PROXY host:port; DIRECT". Returns undefined for a direct connection. */
export function firstProxyOf(answer: string): string | undefined {
  const [kind = '', host] = answer.split(';', 1)[0]!.trim().split(/\s+/);
  return host && `${SCHEMES[kind.toUpperCase()] ?? 'http'}://${host}`;
}

/** Returns the notation of proxy configuration files: "PROXY host:port" or "DIRECT". */
export function describeProxy(proxy: string | undefined): string {
  if (!proxy) return 'DIRECT';
  const { protocol, hostname, port } = new URL(proxy);
  const kinds: Record<string, string> = {
    'https:': 'HTTPS',
    'socks4:': 'SOCKS4',
    'socks5:': 'SOCKS5',
    'socks:': 'SOCKS5',
  };
  const standard = protocol === 'https:' ? '443' : protocol === 'http:' ? '80' : '1080';
  return `${kinds[protocol] ?? 'PROXY'} ${hostname}:${port || standard}`;
}

export function isLoopback(hostname: string): boolean {
  return /^(localhost|.*\.localhost|127(\.\d+){3}|\[::1\]|::1)$/i.test(hostname);
}

function matchesHost(entry: string, hostname: string, port: string): boolean {
  if (entry === '*') return true;
  if (entry === '<local>') return !hostname.includes('.');
  if (entry.includes('/')) return isInNetwork(hostname.replace(/[[\]]/g, ''), entry);
  const [, name = '', wantedPort] = /^(.*?)(?::(\d+))?$/.exec(entry.toLowerCase())!;
  if (wantedPort && wantedPort !== port) return false;
  const host = hostname.toLowerCase();
  if (name.endsWith('*')) return host.startsWith(name.slice(0, -1));
  const domain = name.replace(/^\*?\./, '');
  return host === domain || host.endsWith(`.${domain}`);
}

/** Whether the address is part of a network like "10.0.0.0/8". */
function isInNetwork(address: string, entry: string): boolean {
  const [, network = '', bits] = /^(.+)\/(\d+)$/.exec(entry) ?? [];
  const version = isIP(address);
  if (!version || isIP(network) !== version || Number(bits) > (version === 4 ? 32 : 128)) return false;
  const family = version === 4 ? 'ipv4' : 'ipv6';
  const list = new BlockList();
  list.addSubnet(network, Number(bits), family);
  return list.check(address, family);
}

const splitList = (text: string, separator: string | RegExp = /[\s,]+/) =>
  text
    .split(separator)
    .map(part => part.trim())
    .filter(Boolean);

const withScheme = (address: string, scheme = 'http') => (address.includes('://') ? address : `${scheme}://${address}`);
