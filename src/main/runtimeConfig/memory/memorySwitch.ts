import fs from 'node:fs';
import path from 'node:path';
import { MEMORY_OFF_FILE } from '@shared/runtime/files';

/** Creates or deletes the file by which the runtime knows that memory is off. It checks the file for every run. */
export function applyMemorySwitch(stateDir: string, memoryEnabled: boolean): void {
  const file = path.join(stateDir, MEMORY_OFF_FILE);
  if (memoryEnabled) fs.rmSync(file, { force: true });
  else {
    fs.mkdirSync(path.dirname(file), { recursive: true });
    fs.writeFileSync(file, '');
  }
}
