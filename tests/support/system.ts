import { type SpawnOptions, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { TestContext } from 'vitest';

/** Passes a test over where the system lacks a program that it needs, such as a virtual screen or a key store. */
export function needPrograms({ skip }: TestContext, ...names: string[]): void {
  const missing = missingPrograms(...names);
  skip(missing.length > 0, `this needs ${missing.join(' and ')}`);
}

export function missingPrograms(...names: string[]): string[] {
  const folders = process.env.PATH?.split(delimiter) ?? [];
  return names.filter(name => !folders.some(folder => existsSync(join(folder, name))));
}

/** Starts a program that ends with the tests, also if they are killed because they hang. */
export const spawnBound = (name: string, args: string[], options: SpawnOptions) =>
  spawn('setpriv', ['--pdeathsig', 'TERM', name, ...args], options);
