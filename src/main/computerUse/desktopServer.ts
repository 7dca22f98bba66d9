import fs from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import { readJsonFile, writeFileIfChanged } from '@main/ground/files';
import { getLanguage } from '@main/ground/i18n';
import type { ResolvedMcpServer } from '@main/mcp/types';
import { COMPUTER_USE_SERVER_NAME, ComputerUseVariable } from '@shared/computerUse/server';
import { inspectComputerUseRuntime } from './inspectRuntime';
import { ensureComputerUseLogDir, LOG_RETENTION_DAYS } from './logs';
import type { ComputerUsePlace } from './machine';

/** The helper shows these texts while it uses the computer. */
const HELPER_CONFIG = {
  accentColor: '#339cff',
  direction: 'ltr',
  locale: 'zh-CN',
  strings: { escToCancel: '按 Esc 取消', usingComputer: 'Kelvra Vorlo Code正在使用你的电脑' },
};

export interface DesktopServerOptions {
  /** Without it the user cannot be asked, and there is no server. */
  askUserCallbackUrl: string | null;
  bridgeSecret: string;
  /** Runs JavaScript files like Node.js. */
  nodePath: string;
  /** The built program text of the server. */
  program: string;
}

const leaveOut = (reason: string) => {
  console.warn(`[ComputerUseMCP] skipped built-in server because ${reason}`);
  return null;
};

/** Returns the server that uses the desktop for the agent, or null where it cannot run. */
export function resolveComputerUseMcpServer(
  place: ComputerUsePlace,
  { askUserCallbackUrl, bridgeSecret, nodePath, program }: DesktopServerOptions,
): ResolvedMcpServer | null {
  if (place.platform !== 'win32') return null;
  if (!askUserCallbackUrl) return leaveOut('AskUser callback is unavailable');
  const { status, missing, paths } = inspectComputerUseRuntime(place);
  if (!paths) {
    const details = [`status=${status}, userData=${place.userData}`, missing.length && `missing=${missing.join(', ')}`];
    return leaveOut(`Computer Use runtime is not installed (${details.filter(Boolean).join('; ')})`);
  }
  const [sdkRoot, zodRoot] = ['@modelcontextprotocol/sdk', 'zod'].map(resolvePackageRoot);
  if (!sdkRoot || !zodRoot) return leaveOut('the protocol or schema library was not found');

  const script = path.join(place.userData, 'mcp-bridge', 'bin', 'computer-use-mcp-server.mjs');
  writeFileIfChanged(script, fs.readFileSync(program, 'utf8'));
  const env = {
    [ComputerUseVariable.AskUserUrl]: askUserCallbackUrl,
    [ComputerUseVariable.BridgeSecret]: bridgeSecret,
    [ComputerUseVariable.ClientModule]: paths.clientModulePath,
    [ComputerUseVariable.Helper]: paths.helperExePath,
    [ComputerUseVariable.Home]: ensureComputerUseHelperStateHome(place),
    [ComputerUseVariable.Language]: getLanguage(),
    [ComputerUseVariable.LogDir]: ensureComputerUseLogDir(place),
    [ComputerUseVariable.LogLevel]: 'info',
    [ComputerUseVariable.LogRetentionDays]: String(LOG_RETENTION_DAYS),
    [ComputerUseVariable.PackageRoot]: paths.runtimePackageRoot,
    [ComputerUseVariable.McpSdkRoot]: sdkRoot,
    [ComputerUseVariable.ZodRoot]: zodRoot,
  };
  return { name: COMPUTER_USE_SERVER_NAME, transportType: 'stdio', command: nodePath, args: [script], env };
}

function ensureComputerUseHelperStateHome({ userData }: ComputerUsePlace): string {
  const home = path.join(userData, 'computer-use-helper');
  const text = `${JSON.stringify(HELPER_CONFIG, null, 2)}\n`;
  writeFileIfChanged(path.join(home, 'computer-use', 'config.json'), text);
  return home;
}

/** The first manifest that is found may belong to a part of the package. */
export function resolvePackageRoot(packageName: string): string | null {
  try {
    let directory = path.dirname(createRequire(import.meta.url).resolve(`${packageName}/package.json`));
    while (directory !== path.dirname(directory)) {
      if (readJsonFile(path.join(directory, 'package.json'))?.name === packageName) return directory;
      directory = path.dirname(directory);
    }
  } catch {
    // Not installed.
  }
  return null;
}
