import fs from 'node:fs';
import path from 'node:path';
import type { SkillWorker } from '../worker/skillWorker';

const UPGRADING = '.upgrading';
const INCOMING = '.incoming';
/** They belong to the user and survive every new version. */
const USER_FILES = ['.env', 'accounts.json'];

/** A skill that is ready to be installed. */
export interface ReadySkill {
  directory: string;
  /** The wanted name of its folder. */
  name: string;
  /** Its files remain where the skill has none of that name. */
  onTopOf?: string;
}

export interface Replacement {
  /** Its settings are kept. */
  existing: string;
  /** Also keep where it came from. */
  keepOrigin: boolean;
}

/**
 * Brings skills into the user's directory. Each is copied beside its place first and then renamed, so that at any time
 * there is one whole version. All get their names in the same moment, and `placed` is called in it.
 */
export class SkillPlacer {
  private queue: Promise<unknown> = Promise.resolve();

  constructor(private readonly worker: SkillWorker) {}

  /** Returns the names of the folders. Existing ones are not touched. */
  install(root: string, skills: readonly ReadySkill[], placed: (ids: string[]) => void): Promise<string[]> {
    return this.inTurn(async () => {
      const incoming = skills.map(({ name }, index) =>
        path.join(root, `${name}${index ? `.${index}` : ''}${INCOMING}`),
      );
      await this.copyAll(skills, incoming);
      const ids = skills.map(({ name }, index) => {
        const id = findFreeName(root, name);
        fs.renameSync(incoming[index]!, path.join(root, id));
        return id;
      });
      placed(ids);
      return ids;
    });
  }

  /** Replaces the skill that has this name. */
  replace(root: string, skill: ReadySkill, replacement: Replacement, placed?: (ids: string[]) => void): Promise<void> {
    return this.inTurn(async () => {
      const target = path.join(root, skill.name);
      const incoming = target + INCOMING;
      const backup = target + UPGRADING;
      // An earlier backup that could not be removed.
      if (exists(target) && exists(backup)) await this.worker.run('remove', [backup]);
      await this.copyAll([skill], [incoming]);
      const isReplaced = exists(target);
      keepFiles(replacement, incoming);
      if (isReplaced) fs.renameSync(target, backup);
      try {
        fs.renameSync(incoming, target);
      } catch (error) {
        if (isReplaced) fs.renameSync(backup, target);
        throw error;
      }
      placed?.([skill.name]);
      // If this fails, the next start removes it.
      if (isReplaced) {
        await this.worker
          .run('remove', [backup])
          .catch(error => console.warn('[skills] Failed to remove:', backup, error));
      }
    });
  }

  private async copyAll(skills: readonly ReadySkill[], incoming: readonly string[]): Promise<void> {
    try {
      for (const [index, { directory, onTopOf }] of skills.entries()) {
        await this.worker.run('remove', [incoming[index]!]);
        if (onTopOf) await this.worker.run('copy', [fs.realpathSync(onTopOf), incoming[index]!]);
        await this.worker.run('copy', [directory, incoming[index]!, { dereference: true, force: true }]);
      }
    } catch (error) {
      for (const directory of incoming) await this.worker.run('remove', [directory]).catch(() => {});
      throw error;
    }
  }

  /** Two installations at once would use the same temporary names. */
  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.queue.then(work);
    this.queue = turn.catch(() => {});
    return turn;
  }
}

/** A broken link exists as well. */
export const exists = (file: string) => !!fs.lstatSync(file, { throwIfNoEntry: false });

function findFreeName(root: string, name: string): string {
  let free = name;
  for (let number = 1; exists(path.join(root, free)); number++) free = `${name}-${number}`;
  return free;
}

function keepFiles({ existing, keepOrigin }: Replacement, incoming: string): void {
  for (const name of keepOrigin ? [...USER_FILES, '_meta.json'] : USER_FILES) {
    const file = path.join(existing, name);
    if (!fs.existsSync(file)) continue;
    fs.rmSync(path.join(incoming, name), { recursive: true, force: true });
    fs.copyFileSync(file, path.join(incoming, name));
  }
}

/** Puts everything right that was interrupted by the end of the program. */
export function recoverInterruptedUpgrades(root: string): void {
  let names: string[];
  try {
    names = fs.existsSync(root) ? fs.readdirSync(root) : [];
  } catch (error) {
    console.warn('[SkillManager] failed to recover interrupted upgrades:', error);
    return;
  }
  for (const entry of names) {
    try {
      if (entry.endsWith(INCOMING)) fs.rmSync(path.join(root, entry), { recursive: true, force: true });
      if (entry.endsWith(UPGRADING)) recoverUpgrade(root, entry);
    } catch (error) {
      console.warn(`[SkillManager] failed to recover upgrade for ${entry}:`, error);
    }
  }
}

function recoverUpgrade(root: string, entry: string): void {
  const name = entry.slice(0, -UPGRADING.length);
  const [backup, skill] = [path.join(root, entry), path.join(root, name)];
  if (!fs.statSync(backup).isDirectory()) return;
  if (fs.existsSync(path.join(skill, 'SKILL.md'))) {
    console.log(`[SkillManager] cleaning up completed upgrade backup: ${entry}`);
    fs.rmSync(backup, { recursive: true, force: true });
    return;
  }
  console.log(`[SkillManager] rolling back interrupted upgrade: ${entry} → ${name}`);
  fs.rmSync(skill, { recursive: true, force: true });
  fs.renameSync(backup, skill);
}
