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

const batch = (...lines: string[]) => ['@echo off', ...lines, ''].join('\r\n');

const NODE_BATCH = batch(
  'if "%CRUBELAI_ELECTRON_PATH%"=="" (',
  '  echo CRUBELAI_ELECTRON_PATH is not set 1>&2',
  '  exit /b 127',
  ')',
  '"%CRUBELAI_ELECTRON_PATH%" %*',
);

/** Names no directory itself, because batch files can't hold every character of a path. */
const packageManagerBatch = (name: string) => batch(`"%~dp0node.cmd" "%CRUBELAI_NPM_BIN_DIR%\\${name}-cli.js" %*`);

const packageManagerShim = (script: string) => `#!/usr/bin/env bash
directory="$(cd "$(dirname "\${BASH_SOURCE[0]}")" && pwd)"
exec "$directory/node" "${script.replaceAll('\\', '/').replace(/["$`\\]/g, '\\$&')}" "$@"
`;

/** Creates `node`, `npx` and `npm` commands for systems without Node.js. Returns their directory, or null. */
export function ensureElectronNodeShim(
  binDir: string,
  npmBinDir: string | null,
  platform: NodeJS.Platform,
  { coworkLog }: Pick<CoworkLog, 'coworkLog'>,
): string | null {
  const log = (level: 'INFO' | 'WARN', message: string) => coworkLog(level, 'resolveNodeShim', message);
  const write = (name: string, shim: string, batchFile: string) => {
    writeFileIfChanged(path.join(binDir, name), shim, 0o755);
    if (platform === 'win32') writeFileIfChanged(path.join(binDir, `${name}.cmd`), batchFile);
  };
  try {
    write('node', NODE_SHIM, NODE_BATCH);
    if (!npmBinDir) return binDir;
    for (const name of ['npx', 'npm']) {
      const script = path.join(npmBinDir, `${name}-cli.js`);
      if (fs.existsSync(script)) write(name, packageManagerShim(script), packageManagerBatch(name));
      else log('WARN', `${script} is missing: no ${name} shim`);
    }
    return binDir;
  } catch (error) {
    log('WARN', `node shims could not be written: ${error}`);
    return null;
  }
}
