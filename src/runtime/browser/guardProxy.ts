import { isIP } from 'node:net';
import { RequestError, Server } from 'proxy-chain';
import { guardedLookup, publicAddresses } from '../tools/web/addresses';
import type { NetworkRules } from './rules';

const STRICT = 'It belongs to this machine or its network, which the setting "strict" under "Browser" does not allow.';

/** Stands between the browser and everything else, and refuses what the settings refuse. */
export async function startGuardProxy(rules: NetworkRules): Promise<Server> {
  const isPublic = publicAddresses();
  const upstream = rules.proxy && withPassword(rules.proxy);
  const server = new Server({
    host: '127.0.0.1',
    port: 0,
    prepareRequestFunction({ hostname }) {
      const host = hostname.replace(/^\[|\]$/g, '');
      const refusal = rules.refusalOf(host);
      if (refusal) throw refuse(refusal);
      if (rules.mayBePrivate(host)) {
        return { requestAuthentication: false, upstreamProxyUrl: isLoopback(host) ? null : upstream };
      }
      if (isIP(host) ? !isPublic(host) : isLoopback(host)) throw refuse(STRICT);
      return { requestAuthentication: false, dnsLookup: guardedLookup(isPublic) as never, upstreamProxyUrl: upstream };
    },
  });
  await server.listen();
  return server;
}

/** The package recognises its errors by their name, but the class has another one when it is bundled. */
const refuse = (reason: string) => Object.assign(new RequestError(reason, 403), { name: 'RequestError' });

const isLoopback = (host: string) => /^(?:localhost|.+\.localhost|127(?:\.\d+){3}|::1|0\.0\.0\.0)$/i.test(host);

/** The settings hold no password. The environment has it, if the proxy wants one. */
function withPassword(proxy: string): string {
  const address = proxy.includes('://') ? proxy : `http://${proxy}`;
  const { host } = new URL(address);
  const known = ['https_proxy', 'HTTPS_PROXY', 'http_proxy', 'HTTP_PROXY', 'all_proxy', 'ALL_PROXY']
    .map(name => process.env[name]?.trim() ?? '')
    .find(value => URL.canParse(value) && new URL(value).host === host && new URL(value).username);
  return known ?? address;
}
