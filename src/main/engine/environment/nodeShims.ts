import fs from 'node:fs';
import path from 'node:path';
import { writeFileIfChanged } from '@main/ground/files';
import type { CoworkLog } from './coworkLog';

const NODE_SHIM = `#!/usr/bin/env bash
if [ -z "\${CRUBELAI_ELECTRON_PATH:-}" ]; then
  echo "CRUBELAI_ELECTRON_PATH is not set" >&2
  exit 127
fi
exec "$CRUBELAI_ELECTRON_PATH" "$@"
`;

const packageManagerShim = (script: string) => `#!/usr/bin/env bash
directory="$(cd "$(dirname "\${BASH_SOURCE[0]}")" && pwd)"
exec "$directory/node" "${script.replaceAll('\\', '/').replace(/["$`\\]/g, '\\$&')}" "$@"
`;

/** Creates `node`, `npx` and `npm` commands for systems without Node.js. Returns their directory, or null. */
export function ensureElectronNodeShim(
  binDir: string,
  npmBinDir: string | null,
  { coworkLog }: Pick<CoworkLog, 'coworkLog'>,
): string | null {
  const log = (level: 'INFO' | 'WARN', message: string) => coworkLog(level, 'resolveNodeShim', message);
  try {
    writeFileIfChanged(path.join(binDir, 'node'), NODE_SHIM, 0o755);
    if (!npmBinDir) return binDir;
    for (const name of ['npx', 'npm']) {
      const script = path.join(npmBinDir, `${name}-cli.js`);
      if (fs.existsSync(script)) writeFileIfChanged(path.join(binDir, name), packageManagerShim(script), 0o755);
      else log('WARN', `${script} is missing: no ${name} shim`);
    }
    return binDir;
  } catch (error) {
    log('WARN', `node shims could not be written: ${error}`);
    return null;
  }
}
