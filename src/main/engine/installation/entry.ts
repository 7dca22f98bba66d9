import fs from 'node:fs';
import path from 'node:path';
import { findFirstExisting } from '@main/ground/files';

/** A build of the runtime in a single file. */
export const GATEWAY_BUNDLE = 'gateway-bundle.mjs';

/** Returns the file that runs the runtime's commands. */
export function resolveCommandEntry(root: string): string | null {
  return (
    findFirstExisting(['openclaw.mjs', 'dist/entry.js', 'dist/entry.mjs'].map(name => path.join(root, name))) ?? null
  );
}

/** Returns the runtime's client module. */
export function resolveGatewayClientEntry(root: string): string | null {
  return findGatewayClientEntryFromDistRoot(path.join(root, 'dist'));
}

export function findGatewayClientEntryFromDistRoot(distRoot: string): string | null {
  const named = ['plugin-sdk/gateway-runtime.js', 'gateway/client.js', 'client.js'];
  const found = findFirstExisting(named.map(name => path.join(distRoot, name)));
  if (found) return found;
  try {
    const hashed = fs
      .readdirSync(distRoot)
      .filter(name => /^client(?:-.*)?\.js$/i.test(name))
      .sort();
    return hashed[0] ? path.join(distRoot, hashed[0]) : null;
  } catch {
    return null;
  }
}
