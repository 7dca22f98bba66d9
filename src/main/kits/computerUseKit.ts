import fs from 'node:fs';
import { type ComputerUse, sha256Of } from '@main/computerUse';
import { buildInstalledComputerUseKitRecord, COMPUTER_USE_KIT, COMPUTER_USE_SKILL_ID } from '@shared/computerUse/kit';
import type { InstalledKitRecord, KitInstallRequest, KitSkill, MarketplaceKit } from '@shared/kits/records';

/** A kit that comes with more than skills. */
export interface BuiltInKit {
  /** Its entry in the catalogue, on machines that can use it. */
  entry?: MarketplaceKit;
  id: string;
  /** Takes the place of an earlier one. */
  skillId: string;
  /** Throws unless the request is for the kit as the catalogue has it. */
  check(request: KitInstallRequest): void;
  /** Throws unless the downloaded bundle is the expected one. */
  checkBundle(file: string): Promise<void>;
  /** Installs what the skills need. */
  prepare(): Promise<void>;
  record(skillIds: string[], metadata: Record<string, KitSkill>): InstalledKitRecord;
  installed(): Promise<void>;
  removed(): Promise<void>;
}

export interface ComputerUseKitDeps {
  computerUse: Pick<ComputerUse, 'isSupported' | 'installRuntime' | 'uninstallRuntime'>;
  /** Never throws; the result contains errors. */
  syncOpenClawConfig(options: {
    reason: string;
    restartGatewayIfRunning: true;
    expectedImpact: 'restart';
  }): Promise<{ success: boolean; error?: string }>;
}

/** Lets agents use desktop applications. The agent runtime gets a server for it. */
export function createComputerUseKit({ computerUse, syncOpenClawConfig }: ComputerUseKitDeps): BuiltInKit {
  const { id, skills } = COMPUTER_USE_KIT;
  const apply = async (what: 'install' | 'uninstall') => {
    const reason = `computer-use-kit-${what}ed`;
    const result = await syncOpenClawConfig({ reason, restartGatewayIfRunning: true, expectedImpact: 'restart' });
    if (!result.success) throw new Error(result.error || `OpenClaw config sync failed after Computer Use ${what}`);
  };
  return {
    id,
    skillId: COMPUTER_USE_SKILL_ID,
    entry: computerUse.isSupported ? COMPUTER_USE_KIT : undefined,
    check({ bundleUrl }) {
      if (bundleUrl !== skills!.bundle) {
        throw new Error('Computer Use kit bundle URL does not match the built-in catalog entry');
      }
      if (!computerUse.isSupported) throw new Error('Computer Use kit is only available on Windows x64.');
    },
    async checkBundle(file) {
      if (fs.statSync(file).size !== skills!.bundleSizeBytes) {
        throw new Error('Computer Use kit bundle size verification failed');
      }
      if ((await sha256Of(file)) !== skills!.bundleSha256) {
        throw new Error('Computer Use kit bundle checksum verification failed');
      }
    },
    async prepare() {
      const result = await computerUse.installRuntime();
      if (!result.success) throw new Error(result.error || 'Computer Use runtime installation failed');
    },
    record: buildInstalledComputerUseKitRecord,
    installed: () => apply('install'),
    async removed() {
      await computerUse.uninstallRuntime();
      await apply('uninstall');
    },
  };
}
