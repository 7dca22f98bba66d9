import type { RequestListener, Server } from 'node:http';
import { type Address, drawPort, readAddress, writeAddress } from './addressFile';
import { handOver, type Launch } from './handOver';
import { listen } from './listen';

export const hostOf = (port: number) => `workbench.localhost:${port}`;

export interface Claim {
  servers: Server[];
  address: Address;
  /** Where the servers listen: the address's port, or its stand-in. */
  port: number;
}

const DRAWS = 20;

/**
 * Takes the address of a user data directory. The bound port is the lock: it cannot outlive its process.
 * Answers nothing when a running program has it and has taken over this launch.
 */
export async function claimAddress(
  userData: string,
  launch: Launch,
  answer: (address: Address) => RequestListener,
): Promise<Claim | undefined> {
  const address = readAddress(userData);
  const { port, secret, standIn } = address;
  const host = hostOf(port);

  // Our program may still be on its stand-in although the port itself is free again.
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
