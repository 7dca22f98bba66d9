import path from 'node:path';
import { writeFileIfChanged } from '@main/ground/files';

const SHELL_SHIM = `#!/usr/bin/env bash
if [ -z "\${CRUBELAI_OPENCLAW_ENTRY:-}" ]; then
  echo "CRUBELAI_OPENCLAW_ENTRY is not set" >&2
  exit 127
fi
if [ -n "\${CRUBELAI_ELECTRON_PATH:-}" ]; then
  exec "$CRUBELAI_ELECTRON_PATH" "$CRUBELAI_OPENCLAW_ENTRY" "$@"
fi
if command -v node >/dev/null 2>&1; then
  exec node "$CRUBELAI_OPENCLAW_ENTRY" "$@"
fi
echo "Neither CRUBELAI_ELECTRON_PATH nor node is available for OpenClaw CLI." >&2
exit 127
`;

/** The call stands in no block, where `%ERRORLEVEL%` would be its value before the call. */
const WINDOWS_SHIM = `@echo off
if "%CRUBELAI_OPENCLAW_ENTRY%"=="" (
  echo CRUBELAI_OPENCLAW_ENTRY is not set 1>&2
  exit /b 127
)
if "%CRUBELAI_ELECTRON_PATH%"=="" goto node
"%CRUBELAI_ELECTRON_PATH%" "%CRUBELAI_OPENCLAW_ENTRY%" %*
exit /b %ERRORLEVEL%
:node
node "%CRUBELAI_OPENCLAW_ENTRY%" %*
`.replaceAll('\n', '\r\n');

/** Creates the runtime's command line tool for the agent's shell. Returns its directory, or null after a failure. */
export function ensureBundledCliShims(stateDir: string, platform: NodeJS.Platform): string | null {
  const binDir = path.join(stateDir, 'bin');
  try {
    for (const name of ['openclaw', 'claw']) {
      writeFileIfChanged(path.join(binDir, name), SHELL_SHIM, 0o755);
      if (platform === 'win32') writeFileIfChanged(path.join(binDir, `${name}.cmd`), WINDOWS_SHIM);
    }
    return binDir;
  } catch (error) {
    console.error('[OpenClaw] Failed to prepare CLI shims:', error);
    return null;
  }
}
