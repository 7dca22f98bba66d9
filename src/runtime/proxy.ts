const VARIABLES = ['http_proxy', 'HTTP_PROXY', 'https_proxy', 'HTTPS_PROXY'];

/** Why the environment's proxy cannot be used, if it is of a kind that only the browser knows. */
export function proxyFault(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  const isSocks4 = VARIABLES.some(name => /^socks4/i.test(environment[name]?.trim() ?? ''));
  return isSocks4 ? "The system's proxy is of the kind SOCKS 4. Set one of the kind SOCKS 5 or HTTP" : undefined;
}
