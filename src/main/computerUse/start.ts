import path from 'node:path';
import type { Main } from '@main/app/types';
import type { ResolvedMcpServer } from '@main/mcp/types';
import { COMPUTER_USE_KIT_ID } from '@shared/computerUse/kit';
import { KitStoreKey } from '@shared/kits/records';
import { COMPUTER_USE_RUNTIME_SHA256, COMPUTER_USE_RUNTIME_URL } from '@shared/serviceAddresses';
import { type DesktopServerOptions, resolveComputerUseMcpServer } from './desktopServer';
import {
  type ComputerUseRuntimeResult,
  installComputerUseRuntime,
  uninstallComputerUseRuntime,
} from './installRuntime';
import { type ComputerUsePlace, isComputerUseKitSupportedPlatform } from './machine';

interface ServerNeeds extends Pick<DesktopServerOptions, 'askUserCallbackUrl' | 'bridgeSecret'> {
  /** Returns the command that runs JavaScript files. */
  findNode(): Promise<string>;
}

export type ComputerUse = ReturnType<typeof startComputerUse>;

/** Lets agents use desktop applications, on machines that can and while the kit for it is installed. */
export function startComputerUse({ shell, store }: Main) {
  const { userData, app } = shell.app.paths;
  const place: ComputerUsePlace = {
    platform: process.platform,
    arch: process.arch,
    userData,
    archive: { url: COMPUTER_USE_RUNTIME_URL, sha256: COMPUTER_USE_RUNTIME_SHA256 },
    fetch: shell.net.fetch,
  };
  const program = path.join(app, 'dist', 'computerUse.mjs');
  const isSupported = isComputerUseKitSupportedPlatform(place);
  let installing: Promise<ComputerUseRuntimeResult> | undefined;

  const computerUse = {
    isSupported,
    isComputerUseKitInstalled(): boolean {
      const kits = store.get(KitStoreKey.Installed) as Record<string, unknown> | undefined;
      return isSupported && kits?.[COMPUTER_USE_KIT_ID] !== undefined;
    },
    /** Calls during an installation share its result. */
    installRuntime(): Promise<ComputerUseRuntimeResult> {
      installing ??= installComputerUseRuntime(place).finally(() => {
        installing = undefined;
      });
      return installing;
    },
    uninstallRuntime: () => uninstallComputerUseRuntime(place),
    /** Returns null while the kit is not installed. May have to download the desktop runtime first. */
    async resolveServer({ findNode, ...options }: ServerNeeds): Promise<ResolvedMcpServer | null> {
      if (!options.askUserCallbackUrl || !computerUse.isComputerUseKitInstalled()) return null;
      const result = await computerUse.installRuntime();
      if (!result.success) console.warn('[MCP] failed to install Computer Use runtime:', result.error);
      return resolveComputerUseMcpServer(place, { ...options, program, nodePath: await findNode() });
    },
  };
  return computerUse;
}
