/*
 * Turns a source text into installed skills: it is fetched into a temporary folder, copied there,
 * and the copies are scanned and then placed in the skills directory. An upgrade takes the same
 * path, but narrows the download to one skill and replaces the existing folder. If the scan
 * reports a risk level other than "safe", the path stops before placing and the copies wait in a
 * map under a random id. A later decision resumes at placing, while a timeout or disposal drops
 * them. The temporary folder has one owner at a time, the running install or the pending entry,
 * and that owner removes it.
 */
import { createHash, randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { failure } from '@main/ground/failure';
import { type SkillDownloadResult, SkillInstallAction } from '@shared/skills/records';
import type { SkillAuditReport } from '@shared/skills/security';
import { mergeReports } from '../security/report';
import { scanMultipleSkillDirs } from '../security/scan';
import type { SkillStore } from '../store/skillStore';
import { t } from '../texts';
import { fetchSource, type SourceTools } from './fetchSource';
import { normalizeFolderName } from './paths';
import { type ReadySkill, SkillPlacer } from './place';
import { normalizeWindowsSkillDirectoryAttrs } from './windows';

/**
 * After this time the entry and its files are dropped, so a late decision gets null.
 */
const PENDING_LIFETIME_MS = 5 * 60_000;
const DOWNLOAD_PREFIX = 'crubelai-skill-';
const LEFTOVER_AGE_MS = 24 * 60 * 60_000;

/** An installation that waits for the user's decision. */
interface PendingSkillInstall {
  skills: ReadySkill[];
  /** Everything that was downloaded. */
  cleanupPath: string;
  timer: NodeJS.Timeout;
  upgrade?: Upgrade;
}

interface Upgrade {
  id: string;
  /** The folder of the installed version. */
  existing: string;
}

export interface InstallerDeps extends SourceTools {
  store: SkillStore;
  temp: string;
  /** Called after skills have come or changed. */
  installed(): void;
}

/** Installs skills from outside, and new versions of them. What could do harm waits for the user's decision. */
export class SkillInstaller {
  /**
   * Its queue belongs to this instance, so folder changes are kept apart only if they go through
   * this same placer.
   */
  readonly placer: SkillPlacer;
  /** Starts the names of all downloads for these skills. Other instances have skills of their own. */
  private readonly downloadPrefix: string;
  private readonly pendingInstalls = new Map<string, PendingSkillInstall>();
  private readonly upgradingSkillIds = new Set<string>();

  constructor(private readonly deps: InstallerDeps) {
    this.placer = new SkillPlacer(deps.worker);
    // The same skills root gives the same eight hex digits in every run, which is how
    // removeLeftovers recognises downloads of an earlier run as its own.
    const owner = createHash('sha256').update(deps.store.getSkillsRoot()).digest('hex').slice(0, 8);
    this.downloadPrefix = `${DOWNLOAD_PREFIX}${owner}-`;
  }

  /** Never throws. */
  downloadSkill(source: string): Promise<SkillDownloadResult> {
    return this.install(source);
  }

  /** Installs skills without a scan and enables them. Returns their ids. */
  async installTrusted(skills: ReadySkill[]): Promise<string[]> {
    const ids = await this.place(skills);
    for (const id of ids) this.deps.store.setEnabled(id, true);
    return ids;
  }

  /** Never throws. */
  async upgradeSkill(id: string, downloadUrl: string): Promise<SkillDownloadResult> {
    // No await lies between this check and the add below, so two calls for one id cannot both
    // pass. The id is released when install returns, even if the new version then waits for a
    // decision.
    if (this.upgradingSkillIds.has(id)) return failure(undefined, `Skill "${id}" is already being upgraded`);
    const skill = this.deps.store.listSkills().find(each => each.id === id);
    if (!skill) return failure(undefined, `Skill "${id}" is not installed`);
    this.upgradingSkillIds.add(id);
    try {
      console.log(`[SkillManager] starting upgrade for skill "${id}"`);
      // The await keeps the id reserved until install has finished; returning the bare promise
      // would run the finally block at once.
      return await this.install(downloadUrl, { id, existing: path.dirname(skill.skillPath) });
    } finally {
      this.upgradingSkillIds.delete(id);
    }
  }

  /** Returns the ids of installed skills, or null if nothing waits under this id. Each can be decided once. */
  async confirmPendingInstall(pendingId: string, action: SkillInstallAction): Promise<string[] | null> {
    console.log(`[SkillManager] confirmPendingInstall: id=${pendingId}, action=${action}`);
    const pending = this.pendingInstalls.get(pendingId);
    if (!pending) {
      console.warn(`[SkillManager] Pending install not found: ${pendingId}`);
      return null;
    }
    // Timer and entry go before the first await. Otherwise the timer could remove the files while
    // they are being copied, or a second call could place them again.
    clearTimeout(pending.timer);
    this.pendingInstalls.delete(pendingId);
    try {
      // An empty list means cancelled, unlike null, which means that nothing was found. The
      // finally block still removes the download.
      if (action === SkillInstallAction.Cancel) return [];
      return await this.place(pending.skills, pending.upgrade, action === SkillInstallAction.InstallDisabled);
    } finally {
      await this.cleanup(pending.cleanupPath);
    }
  }

  /** Removes downloads that an earlier run has left. Other instances may still use theirs, but not for days. */
  async removeLeftovers(): Promise<void> {
    const { temp } = this.deps;
    for (const name of await fs.promises.readdir(temp).catch(() => [])) {
      if (!name.startsWith(DOWNLOAD_PREFIX)) continue;
      const folder = path.join(temp, name);
      // Under its own prefix, whatever was last modified before this process started is left over,
      // while downloads of the current run are newer and stay. Under a foreign prefix the limit is
      // 24 hours, as that instance may still be running.
      const newestLeftover = name.startsWith(this.downloadPrefix)
        ? performance.timeOrigin
        : Date.now() - LEFTOVER_AGE_MS;
      const stat = await fs.promises.lstat(folder).catch(() => undefined);
      if (stat && stat.mtimeMs < newestLeftover) await this.cleanup(folder);
    }
  }

  /** Installations that still wait are given up. */
  dispose(): void {
    // Removes synchronously instead of through the worker, so the folders are gone when this
    // returns.
    for (const { timer, cleanupPath } of this.pendingInstalls.values()) {
      clearTimeout(timer);
      fs.rmSync(cleanupPath, { recursive: true, force: true });
    }
    this.pendingInstalls.clear();
  }

  private async install(source: string, upgrade?: Upgrade): Promise<SkillDownloadResult> {
    let folder: string | undefined;
    try {
      folder = fs.mkdtempSync(path.join(this.deps.temp, this.downloadPrefix));
      const staged = await this.stage(source, folder);
      // Only the chosen skill is scanned and placed; others in the same download are dropped with
      // the folder.
      const skills = upgrade ? [chooseVersion(staged, upgrade.id)] : staged;
      const report = await this.scan(skills);
      if (report && report.riskLevel !== 'safe') {
        const pendingInstallId = this.hold({ skills, cleanupPath: folder, upgrade });
        console.log(`[SkillManager] Risk detected (${report.riskLevel}), pending confirmation: ${pendingInstallId}`);
        // The pending entry owns the folder now. Without this line the finally block would delete
        // the copies that the user is still deciding about.
        folder = undefined;
        return { success: true, auditReport: report, pendingInstallId };
      }
      await this.place(skills, upgrade);
      return { success: true, skills: this.deps.store.listSkills() };
    } catch (error) {
      console.warn('[SkillManager] Failed to install:', error);
      return failure(error, upgrade ? 'Failed to upgrade skill' : 'Failed to download skill');
    } finally {
      if (folder) await this.cleanup(folder);
    }
  }

  /** Fetches the skills and copies them. From then on only the copies are used. */
  private async stage(source: string, folder: string): Promise<ReadySkill[]> {
    const { worker } = this.deps;
    const { root, boundary, name } = await fetchSource(source, folder, this.deps);
    const found = await worker.run('collect', [root]);
    const staged: ReadySkill[] = [];
    for (const [index, skillDir] of found.entries()) {
      // A skill at the root takes the name that came with the source, since the root's own folder
      // name may be a temporary one. Skills further down are named after their folders.
      const isRoot = path.resolve(skillDir) === path.resolve(root);
      const id = normalizeFolderName(isRoot ? name : path.basename(skillDir));
      // The index keeps equal names apart: two folders called "pdf" become staged/0/pdf and
      // staged/1/pdf.
      const directory = path.join(folder, 'staged', `${index}`, id);
      fs.mkdirSync(path.dirname(directory), { recursive: true });
      if (await worker.run('stage', [skillDir, boundary, directory])) staged.push({ directory, name: id });
    }
    if (!staged.length) throw new Error(t('skillErrNoSkillMd'));
    return staged;
  }

  private async scan(skills: readonly ReadySkill[]): Promise<SkillAuditReport | undefined> {
    const directories = skills.map(({ directory }) => directory);
    return mergeReports(await scanMultipleSkillDirs(this.deps.worker, directories));
  }

  /**
   * Takes over cleanupPath. The entry leaves the map by a decision, by the timer or by dispose,
   * and each of these also sees to removing the folder.
   */
  private hold(install: Omit<PendingSkillInstall, 'timer'>): string {
    const id = randomUUID();
    const timer = setTimeout(() => {
      this.pendingInstalls.delete(id);
      void this.cleanup(install.cleanupPath);
    }, PENDING_LIFETIME_MS);
    this.pendingInstalls.set(id, { ...install, timer });
    return id;
  }

  /** Returns the ids of the installed skills. */
  private async place(skills: ReadySkill[], upgrade?: Upgrade, disabled = false): Promise<string[]> {
    const { store } = this.deps;
    const root = store.ensureSkillsRoot();
    // In the same moment, so that nobody sees them enabled before.
    const disable = (ids: string[]) => {
      // Runs as the placer's callback, directly after the renames with no await between. Without
      // the flag nothing is set, so an upgrade leaves the stored state as it was.
      if (disabled) for (const id of ids) store.setEnabled(id, false);
    };
    let ids: string[];
    if (upgrade) {
      const { id, existing } = upgrade;
      // The installed id overrides the downloaded name. If "report-1" is upgraded from a package
      // that yields "report", chooseVersion falls back to the first skill, and it still replaces
      // "report-1" instead of landing beside it.
      await this.placer.replace(root, { ...skills[0]!, name: id }, { existing, keepOrigin: true }, disable);
      ids = [id];
    } else {
      // The ids can differ from the wanted names: if "pdf" is taken, the skill becomes "pdf-1".
      ids = await this.placer.install(root, skills, disable);
    }
    for (const id of ids) await normalizeWindowsSkillDirectoryAttrs(path.join(root, id));
    this.deps.installed();
    return ids;
  }

  /**
   * Failures are logged and not passed on, so a finally block that awaits this keeps the result or
   * error it already has.
   */
  private async cleanup(folder: string): Promise<void> {
    await this.deps.worker
      .run('remove', [folder])
      .catch(error => console.warn('[skills] Failed to cleanup temporary directory:', folder, error));
  }
}

/** A download may contain several skills. */
const chooseVersion = (skills: ReadySkill[], id: string) => skills.find(({ name }) => name === id) ?? skills[0]!;
