/** A web page may point a name of its own at this machine; its requests still carry that name. */
const ALLOWED_PROXY_HOSTS: ReadonlySet<string> = new Set(['127.0.0.1', 'localhost', '[::1]']);

export function isAllowedProxyHost(host: string | undefined): boolean {
  if (!host) return true;
  const end = host.startsWith('[') ? host.indexOf(']') + 1 : host.lastIndexOf(':');
  return ALLOWED_PROXY_HOSTS.has(end > 0 ? host.slice(0, end) : host);
}
