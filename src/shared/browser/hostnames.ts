/** Hosts that the user allows or blocks for the agent's browser. They are stored in one normal form. */

const SCHEME = /^([a-z][a-z0-9+.-]*):\/\//i;
const IPV4 = /^\d{1,3}(?:\.\d{1,3}){3}$/;

const WWW_SUFFIXES: ReadonlySet<string> = new Set([
  'ai',
  'app',
  'biz',
  'cc',
  'cn',
  'co',
  'com',
  'dev',
  'edu',
  'gov',
  'info',
  'io',
  'me',
  'net',
  'org',
  'tv',
]);
const WWW_COMPOUND_SUFFIXES: ReadonlySet<string> = new Set([
  'co.uk',
  'com.au',
  'com.cn',
  'com.hk',
  'com.tw',
  'net.cn',
  'org.cn',
]);

/** Returns origins like `https://www.example.com:8080` and wildcards like `*.example.com`, without duplicates. */
export function normalizeBrowserHostnameList(value: unknown): string[] {
  return distinctTexts(value, normalizeEntry);
}

/** The bare host names that the runtime's browser policy takes. */
export function normalizeBrowserHostnamePolicyList(value: unknown): string[] {
  return distinctTexts(value, entry => withoutTrailingDots(parseEntry(entry)?.hostname ?? ''));
}

export function distinctTexts(value: unknown, normalize: (text: string) => string): string[] {
  if (!Array.isArray(value)) return [];
  const texts = value.filter(item => typeof item === 'string').map(normalize);
  // Duplicates are sought after normalizing, so that two spellings of one host count once. The
  // first of them keeps its place.
  return [...new Set(texts)].filter(Boolean);
}

function normalizeEntry(entry: string): string {
  const parsed = parseEntry(entry);
  const hostname = withoutTrailingDots(parsed?.hostname ?? '');
  if (!hostname || hostname.startsWith('*.')) return hostname;
  // Only `http` is kept. Another scheme, or none, becomes `https`.
  const scheme = SCHEME.exec(entry.trim())?.[1]?.toLowerCase() === 'http' ? 'http' : 'https';
  const host = hostname.includes(':') ? `[${hostname}]` : hostname;
  return `${scheme}://${takesWww(hostname) ? 'www.' : ''}${host}${parsed?.port ? `:${parsed.port}` : ''}`;
}

function parseEntry(entry: string): { hostname: string; port?: string } | undefined {
  const address = entry.trim().replace(SCHEME, '');
  const withoutCredentials = address.slice(address.lastIndexOf('@') + 1);
  const host = withoutCredentials.split(/[/?#]/, 1)[0]!.trim().toLowerCase();
  if (host.startsWith('[')) {
    const [, hostname, port] = /^\[([^\]]+)\](?::(\d+))?$/.exec(host) ?? [];
    return hostname ? { hostname, port } : undefined;
  }
  // Several colons without brackets mean an IPv6 address. Its last group would otherwise be taken
  // for a port.
  if (host.split(':').length > 2) return { hostname: host };
  const port = /:(\d+)$/.exec(host)?.[1];
  // The extra 1 cuts the colon: `a.com:80` loses three characters.
  const hostname = withoutTrailingDots(port ? host.slice(0, -port.length - 1) : host);
  return hostname && !/\s/.test(hostname) ? { hostname, port } : undefined;
}

/** Whether an entry for this host also covers its `www.` subdomain. */
function takesWww(hostname: string): boolean {
  if (hostname === 'localhost' || /\.(?:localhost|local)$/.test(hostname)) return false;
  if (hostname.startsWith('www.') || hostname.includes(':') || IPV4.test(hostname)) return false;
  const labels = hostname.split('.').filter(Boolean);
  if (labels.length === 2) return WWW_SUFFIXES.has(labels[1]!);
  return labels.length === 3 && WWW_COMPOUND_SUFFIXES.has(labels.slice(1).join('.'));
}

const withoutTrailingDots = (hostname: string) => hostname.replace(/\.+$/, '');
