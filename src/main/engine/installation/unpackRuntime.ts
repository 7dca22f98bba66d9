import path from 'node:path';
import type { ReadEntry } from 'tar';

interface UnpackOptions {
  /** Leaves out the others. */
  isWanted?(name: string): boolean;
  /** These show that the runtime is there. */
  isEntry(name: string): boolean;
  onReadEntry?(entry: ReadEntry): void;
}

/** Unpacks an archive with the runtime. Its entries come last, so that an interrupted run is noticed and repeated. */
export async function unpackRuntime(file: string, cwd: string, options: UnpackOptions): Promise<void> {
  const { isWanted = () => true, isEntry, onReadEntry } = options;
  const { extract } = await import('tar');
  for (const areEntries of [false, true]) {
    const filter = (name: string) => {
      const plain = path.posix.normalize(name);
      return isEntry(plain) === areEntries && isWanted(plain);
    };
    // Strict, because a file that can't be written would only be a warning.
    await extract({ file, cwd, strict: true, filter, onReadEntry });
  }
}
