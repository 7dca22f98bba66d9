const VARIABLES = ['http_proxy', 'HTTP_PROXY', 'https_proxy', 'HTTPS_PROXY'];

/** Returns why the proxy from the environment can't be used: some kinds only work in browsers. */
export function proxyFault(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  const isSocks4 = VARIABLES.some(name => /^socks4/i.test(environment[name]?.trim() ?? ''));
  return isSocks4 ? "The system's proxy is of the kind SOCKS 4. Set one of the kind SOCKS 5 or HTTP" : undefined;
}
