import type { SkillDownloadResult, SkillInstallAction, SkillRecord } from '@shared/skills/records';
import { deleteSkill } from './install/deleteSkill';
import { importSkills, type SkillImport } from './install/importSkills';
import { type InstallerDeps, SkillInstaller } from './install/installer';
import type { ReadySkill } from './install/place';
import type { SkillStore } from './store/skillStore';
import { SkillWatcher } from './store/watcher';

type ChangeListener = () => void;

export interface SkillManagerDeps extends Omit<InstallerDeps, 'installed'> {
  /** Tells the windows. */
  publishChange(): void;
}

/** The installed skills and everything that changes them. It only delegates to the modules beside it. */
export class SkillManager {
  readonly store: SkillStore;
  readonly installer: SkillInstaller;
  private readonly watcher: SkillWatcher;
  private changeListeners: readonly ChangeListener[] = [];

  constructor(private readonly deps: SkillManagerDeps) {
    this.store = deps.store;
    this.watcher = new SkillWatcher(deps.store, () => this.notifySkillsChanged());
    this.installer = new SkillInstaller({ ...deps, installed: () => this.refresh() });
  }

  listSkills(): SkillRecord[] {
    return this.store.listSkills();
  }

  setSkillEnabled(id: string, enabled: boolean): SkillRecord[] {
    this.store.setEnabled(id, enabled);
    this.notifySkillsChanged();
    return this.listSkills();
  }

  /** Installs from a path, an address or the name of a package. */
  downloadSkill(source: string): Promise<SkillDownloadResult> {
    return this.installer.downloadSkill(source);
  }

  upgradeSkill(id: string, downloadUrl: string): Promise<SkillDownloadResult> {
    return this.installer.upgradeSkill(id, downloadUrl);
  }

  confirmPendingInstall(pendingId: string, action: SkillInstallAction): Promise<string[] | null> {
    return this.installer.confirmPendingInstall(pendingId, action);
  }

  async deleteSkill(id: string): Promise<SkillRecord[]> {
    await deleteSkill(id, { store: this.store, watcher: this.watcher });
    this.notifySkillsChanged();
    return this.listSkills();
  }

  /** Adds the skills of a kit, whose store is trusted. Returns their ids. */
  async addTrustedSkills(skills: ReadySkill[]): Promise<string[]> {
    this.stopWatching();
    try {
      return await this.installer.installTrusted(skills);
    } finally {
      this.startWatching();
    }
  }

  /** Copies the skills of an organisation. Has to be called before watching starts. */
  importSkills(directory: string, mode: 'merge' | 'overwrite'): Promise<SkillImport> {
    return importSkills(directory, mode, this.store, this.installer.placer);
  }

  /** Removes the skills of a kit. One that cannot be removed does not keep the others. */
  async removeSkills(ids: string[]): Promise<void> {
    for (const id of ids) {
      await deleteSkill(id, { store: this.store, watcher: this.watcher }).catch(error =>
        console.warn(`[KitStore] Failed to delete skill dir ${id}:`, error),
      );
    }
    this.notifySkillsChanged();
  }

  startWatching(): void {
    this.watcher.startWatching();
  }

  stopWatching(): void {
    this.watcher.stopWatching();
  }

  /** Returns a function that removes the listener. */
  onSkillsChanged(listener: ChangeListener): () => void {
    this.changeListeners = [...this.changeListeners, listener];
    return () => {
      this.changeListeners = this.changeListeners.filter(each => each !== listener);
    };
  }

  handleWorkingDirectoryChange(): void {
    this.refresh();
  }

  notifySkillsChanged(): void {
    this.deps.publishChange();
    for (const listener of this.changeListeners) {
      try {
        listener();
      } catch (error) {
        console.warn('[skills] onSkillsChanged listener error:', error);
      }
    }
  }

  /** Watches new skills as well, and announces them. */
  private refresh(): void {
    this.startWatching();
    this.notifySkillsChanged();
  }
}
