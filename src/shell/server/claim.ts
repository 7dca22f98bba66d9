import type { RequestListener, Server } from 'node:http';
import { type Address, drawPort, readAddress, writeAddress } from './addressFile';
import { handOver, type Launch } from './handOver';
import { listen } from './listen';

export const hostOf = (port: number) => `workbench.localhost:${port}`;

export interface Claim {
  servers: Server[];
  address: Address;
  /** The port the servers listen on: the usual one or its replacement. */
  port: number;
}

const DRAWS = 20;

/**
 * Claims the address of a user data directory. The open port is the lock, because the system releases it when the
 * process ends. Returns undefined if a running program holds it. That program has then received this launch.
 */
export async function claimAddress(
  userData: string,
  launch: Launch,
  answer: (address: Address) => RequestListener,
): Promise<Claim | undefined> {
  const address = readAddress(userData);
  const { port, secret, standIn } = address;
  const host = hostOf(port);

  // The running program may still use the replacement, although the usual port is free again.
  if (standIn && (await handOver(standIn, host, secret, launch))) return undefined;

  const servers = await listen(port, answer(address));
  if (servers) {
    if (standIn) writeAddress(userData, { port, secret });
    return { servers, address, port };
  }
  if (await handOver(port, host, secret, launch)) return undefined;

  for (let draw = 0; draw < DRAWS; draw++) {
    const other = drawPort();
    const servers = await listen(other, answer(address));
    if (!servers) continue;
    writeAddress(userData, { port, secret, standIn: other });
    console.warn(`[Shell] Another program uses port ${port}; the window is served on port ${other} meanwhile.`);
    return { servers, address, port: other };
  }
  throw new Error(`Port ${port} is taken and no other could be had on 127.0.0.1.`);
}
