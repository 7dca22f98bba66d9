import { type LookupAddress, lookup } from 'node:dns';
import { BlockList, isIP, type LookupFunction } from 'node:net';

const NOT_PUBLIC: Array<[network: string, prefix: number]> = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['224.0.0.0', 4],
  ['240.0.0.0', 4],
  ['::', 127],
  // These contain an IPv4 address.
  ['64:ff9b::', 96],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 10],
  ['fec0::', 10],
  ['ff00::', 8],
];
/** Reserved for benchmarks. Some proxies resolve every name to an address from this range. */
const BENCHMARK: [network: string, prefix: number] = ['198.18.0.0', 15];

const familyOf = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4');

export type AddressRule = (address: string) => boolean;

/** Returns a test for public addresses, as opposed to those of this computer and its network. */
export function publicAddresses({ allowBenchmarkRange = false } = {}): AddressRule {
  const refused = new BlockList();
  for (const [network, prefix] of allowBenchmarkRange ? NOT_PUBLIC : [...NOT_PUBLIC, BENCHMARK]) {
    refused.addSubnet(network, prefix, familyOf(network));
  }
  return address => !refused.check(address, familyOf(address));
}

export const refusedAddress = (host: string) =>
  new Error(`${host} is not on the open internet, and only that can be fetched`);

/** Checks hosts that are IP addresses or names of this computer. Other names are checked when they are resolved. */
export function refuseWrittenHost({ hostname }: URL, isPublic: AddressRule): void {
  const host = hostname.replace(/^\[|\]$/g, '').replace(/\.$/, '');
  const ownName = host === 'localhost' || host.endsWith('.localhost');
  if (ownName || (isIP(host) && !isPublic(host))) throw refusedAddress(host);
}

/**
 * Resolves a name and returns only allowed addresses. The connection uses exactly these, so that they can't change
 * after the check.
 */
export function guardedLookup(isPublic: AddressRule): LookupFunction {
  return (hostname, options, callback) => {
    lookup(hostname, { ...options, all: true }, (error, addresses: LookupAddress[]) => {
      if (error) return callback(error, []);
      const allowed = addresses.filter(({ address }) => isPublic(address));
      if (!allowed.length) return callback(refusedAddress(hostname), []);
      if (options.all) callback(null, allowed);
      else callback(null, allowed[0]!.address, allowed[0]!.family);
    });
  };
}
