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

const ATTEMPTS = 5;
const DRAWS = 20;

/** The program runs already, but doesn't answer. */
export class HolderSilent extends Error {
  readonly code = 'HOLDER_SILENT';

  constructor(readonly pid: number) {
    super(`The running program (process ${pid}) does not answer.`);
  }
}

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/**
 * Claims the address of a user data directory. The open port is the lock, because the system releases it when the
 * process ends. Returns undefined if a running program holds it. That program has then received this launch.
 */
export async function claimAddress(
  userData: string,
  launch: Launch,
  answer: (address: Address) => RequestListener,
  patience?: number,
): Promise<Claim | undefined> {
  const address = readAddress(userData);
  const { port, secret, standIn, holder } = address;
  const host = hostOf(port);

  /** Returns what came of the launch, unless our program has the port and is silent. */
  async function offer(at: number) {
    const outcome = await handOver(at, host, secret, launch, patience);
    // It is busy. A second program would write to the same data.
    if (outcome === 'silent' && holder && isAlive(holder)) throw new HolderSilent(holder);
    return outcome;
  }

  // The running program may still use the replacement, although the usual port is free again.
  if (standIn && (await offer(standIn)) === 'taken') return undefined;

  // If the user starts the program again while it ends, its port is free in a moment.
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const servers = await listen(port, answer(address));
    if (servers) {
      writeAddress(userData, { port, secret, holder: process.pid });
      return { servers, address, port };
    }
    const outcome = await offer(port);
    if (outcome === 'taken') return undefined;
    if (outcome !== 'ending') break;
  }

  for (let draw = 0; draw < DRAWS; draw++) {
    const other = drawPort();
    const servers = await listen(other, answer(address));
    if (!servers) continue;
    writeAddress(userData, { port, secret, standIn: other, holder: process.pid });
    console.warn(`[Shell] Another program uses port ${port}; the window is served on port ${other} meanwhile.`);
    return { servers, address, port: other };
  }
  throw new Error(`Port ${port} is taken and no other could be had on 127.0.0.1.`);
}
