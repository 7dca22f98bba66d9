import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** A pause in a command, until the test has done what is meant to come in between. The folder gets a file. */
export function commandUntilDone(folder: string) {
  const file = join(folder, `done-${randomUUID()}`);
  return {
    command: `until [ -e '${file}' ]; do sleep 0.1; done`,
    done: () => writeFileSync(file, ''),
  };
}
