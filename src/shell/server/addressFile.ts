import { randomBytes, randomInt } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

/** The address of the window's pages. The browser stores their data by address, so it is chosen once and then kept. */
export interface Address {
  port: number;
  /** Proves to a second launch that this is our program. */
  secret: string;
  /** The port to use while another program occupies ours. */
  standIn?: number;
  /** The process that had the address last. */
  holder?: number;
}

// Below the range for outgoing connections, and above the ports that browsers block.
const FIRST_PORT = 17_000;
const LAST_PORT = 31_999;

export const drawPort = () => randomInt(FIRST_PORT, LAST_PORT + 1);

const addressFile = (userData: string) => join(userData, 'shell', 'address.json');

export function readAddress(userData: string): Address {
  const file = addressFile(userData);
  mkdirSync(dirname(file), { recursive: true });
  const drawn: Address = { port: drawPort(), secret: randomBytes(32).toString('hex') };
  if (!existsSync(file)) writeFirst(file, drawn);
  const kept = parseAddress(readFileSync(file, 'utf8'));
  if (kept) return kept;
  console.warn(`[Shell] ${file} holds no address; a new one is drawn.`);
  writeAddress(userData, drawn);
  return drawn;
}

/**
 * Several launches can happen at the same time. Only one may choose the address, and the others must never see half of
 * it: they would take the file for damaged, choose another address and use the same data beside the first.
 */
function writeFirst(file: string, address: Address): void {
  const fresh = `${file}.${process.pid}`;
  writeFileSync(fresh, JSON.stringify(address), { mode: 0o600 });
  try {
    linkSync(fresh, file);
  } catch (error) {
    // Not every file system has links.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') copyFileSync(fresh, file);
  }
  rmSync(fresh);
}

export function writeAddress(userData: string, address: Address): void {
  const file = addressFile(userData);
  const fresh = `${file}.${process.pid}`;
  writeFileSync(fresh, JSON.stringify(address), { mode: 0o600 });
  renameSync(fresh, file);
}

function parseAddress(text: string): Address | undefined {
  try {
    const { port, secret, standIn, holder } = JSON.parse(text);
    if (!isPort(port) || typeof secret !== 'string' || secret.length < 32) return undefined;
    return { port, secret, ...(isPort(standIn) && { standIn }), ...(Number.isInteger(holder) && { holder }) };
  } catch {
    return undefined;
  }
}

const isPort = (value: unknown) => Number.isInteger(value) && (value as number) > 1023 && (value as number) < 65_536;
