import fs from 'node:fs';
import path from 'node:path';
import { canBeSkill, SKILL_FILE_NAME } from '@shared/skills/folders';
import type { SkillStore } from './skillStore';

/** The agent writes a skill file by file, which should be announced only once. */
const WATCH_DEBOUNCE_MS = 250;
const CONFIG_FILE = 'skills.config.json';
const TOMBSTONE = /\.deleted\.\d+$/;

/** Notices when somebody else changes the skills on the disk. */
export class SkillWatcher {
  private watchers: fs.FSWatcher[] = [];
  private notifyTimer: NodeJS.Timeout | undefined;

  constructor(
    private readonly store: Pick<SkillStore, 'ensureSkillsRoot' | 'getSkillRoots'>,
    private readonly changed: () => void,
  ) {}

  /** Watches what is there now. Can be called again at any time. */
  startWatching(): void {
    this.stopWatching();
    this.store.ensureSkillsRoot();
    const roots = this.store.getSkillRoots();
    if (process.platform === 'win32') for (const root of roots) removeTombstones(root);
    for (const root of roots) {
      this.watch(root, isRootChange, 'skills root');
      // Also folders without a definition, because the agent creates the folder first.
      for (const directory of listFolders(root)) this.watch(directory, isSkillChange, 'skill directory');
    }
  }

  /** Also forgets changes that have not been announced yet. */
  stopWatching(): void {
    for (const watcher of this.watchers) watcher.close();
    this.watchers = [];
    clearTimeout(this.notifyTimer);
  }

  private watch(directory: string, isChange: (name: string) => boolean, kind: string): void {
    const failed = (error: unknown) => console.warn(`[skills] Failed to watch ${kind}:`, directory, error);
    try {
      const watcher = fs.watch(directory, (_event, name) => {
        if (!name || isChange(name)) this.scheduleNotify();
      });
      watcher.on('error', failed);
      this.watchers.push(watcher);
    } catch (error) {
      failed(error);
    }
  }

  private scheduleNotify(): void {
    clearTimeout(this.notifyTimer);
    this.notifyTimer = setTimeout(() => {
      this.startWatching();
      this.changed();
    }, WATCH_DEBOUNCE_MS);
  }
}

/** Names without an extension are folders. Backups and tombstones have one. */
const isRootChange = (name: string) => name === CONFIG_FILE || (!name.startsWith('.') && !path.extname(name));
const isSkillChange = (name: string) => name === SKILL_FILE_NAME || name === CONFIG_FILE;

function listFolders(root: string): string[] {
  try {
    return fs
      .readdirSync(root, { withFileTypes: true })
      .filter(entry => (entry.isDirectory() || entry.isSymbolicLink()) && canBeSkill(entry.name))
      .map(entry => path.join(root, entry.name));
  } catch {
    return [];
  }
}

/** Deletes directories that were still in use when their skill was deleted. */
function removeTombstones(root: string): void {
  const names = fs.readdirSync(root).filter(name => TOMBSTONE.test(name));
  for (const name of names) {
    try {
      fs.rmSync(path.join(root, name), { recursive: true });
      console.log(`[skills] Cleaned up tombstone: ${name}`);
    } catch {
      // Still in use. The next start tries again.
    }
  }
}
