import type { SkillRecord } from '@shared/skills/records';
import type { SkillStore } from './store/skillStore';
import { SkillWatcher } from './store/watcher';

type ChangeListener = () => void;

export interface SkillManagerDeps {
  store: SkillStore;
  /** Tells the windows. */
  publishChange(): void;
}

/** The installed skills and everything that changes them. It only delegates to the modules beside it. */
export class SkillManager {
  readonly store: SkillStore;
  private readonly watcher: SkillWatcher;
  private changeListeners: readonly ChangeListener[] = [];

  constructor(private readonly deps: SkillManagerDeps) {
    this.store = deps.store;
    this.watcher = new SkillWatcher(deps.store, () => this.notifySkillsChanged());
  }

  listSkills(): SkillRecord[] {
    return this.store.listSkills();
  }

  setSkillEnabled(id: string, enabled: boolean): SkillRecord[] {
    this.store.setEnabled(id, enabled);
    this.notifySkillsChanged();
    return this.listSkills();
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
    this.startWatching();
    this.notifySkillsChanged();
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
}
