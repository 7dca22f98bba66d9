/*
 * Imports the gateway client's module from a path on disk and picks the client class out of its
 * exports. If none fits, the error names up to 20 exports, which shows what the module offers
 * instead.
 */
import { pathToFileURL } from 'node:url';
import type { GatewayClientConstructor } from '@shared/runtime';

const CLIENT_OPERATIONS = ['start', 'stop', 'request'];

/** Loads the client of the installed runtime. The version is part of the URL, because modules are cached by it. */
export async function loadGatewayClient(clientPath: string, version: string): Promise<GatewayClientConstructor> {
  const exports = await import(/* @vite-ignore */ `${pathToFileURL(clientPath).href}?v=${encodeURIComponent(version)}`);
  const found = findGatewayClient(exports);
  if (found) return found;
  const names = Object.keys(exports).slice(0, 20).join(', ') || 'none';
  throw new Error(`Invalid OpenClaw gateway client module: ${clientPath} (exports: ${names})`);
}

export function findGatewayClient(exports: Record<string, unknown>): GatewayClientConstructor | undefined {
  const functions = Object.values(exports).filter(value => typeof value === 'function');
  // An export called `GatewayClient` wins, then a function with that name of its own, then one
  // whose prototype has all three operations. So a class exported as `t` is still found, even if
  // its own name is shortened too.
  const found =
    (typeof exports.GatewayClient === 'function' && exports.GatewayClient) ||
    functions.find(({ name }) => name === 'GatewayClient') ||
    functions.find(({ prototype }) => CLIENT_OPERATIONS.every(name => typeof prototype?.[name] === 'function'));
  return (found || undefined) as GatewayClientConstructor | undefined;
}
