/*
 * Runs marketplace installs, single and bulk upgrades, and imports, and holds their progress as
 * React state. Each of them clears the old error, reports a usage event, asks `skillService` and
 * sorts the answer into failed, held or done; the bulk upgrade does this in its own loop, the
 * others through `conclude`. A held answer fills `review`, and the installation then waits until
 * `decide` sends the user's choice and empties it. The guards read the state of the render that
 * created the functions, so callers should use those of the latest render.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import { type SkillDownloadResult, SkillInstallAction } from '@shared/skills/records';
import type { SkillAuditReport } from '@shared/skills/security';
import { t } from '@window/services/i18n';
import {
  getMarketplaceSkillAnalyticsParams,
  reportSkillAction,
  type SkillActionFields,
  skillService,
} from '@window/services/skills';
import { showToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import type { TextKey } from '@window/texts';
import { useRef, useState } from 'react';

export type ImportSource = 'zip' | 'folder' | 'remote';

/** An installation that the user has to decide about. */
export interface PendingReview {
  report: SkillAuditReport;
  pendingInstallId: string;
  /** Absent for skills from the marketplace. */
  importSource?: ImportSource;
}

export interface UpgradeProgress {
  /** Counted from 1. */
  current: number;
  total: number;
  id: string;
  name: string;
}

interface Flow {
  /** Names the action in the usage events. */
  action: string;
  /**
   * Goes into the usage event of a failure, whereas `failure` is the key of the text that the user
   * sees when the answer brings no error of its own.
   */
  errorCode: string;
  failure: TextKey;
  fields: SkillActionFields;
  importSource?: ImportSource;
}

/**
 * Looks the skill up in the store at the moment of the call, without subscribing the component to
 * it. The result is undefined for a skill that is not in the list.
 */
const findSkill = (id: string) => store.getState().skill.skills.find(skill => skill.id === id);
const marketplaceFields = (entry: MarketplaceSkill) => getMarketplaceSkillAnalyticsParams(entry, findSkill(entry.id));

/** Everything that brings skills in. Whatever could do harm waits in `review`. */
export function useInstallation(activeTab: string, setError: (text?: string) => void) {
  const [installingId, setInstallingId] = useState<string>();
  const [upgrade, setUpgrade] = useState<UpgradeProgress>();
  const [isAdding, setIsAdding] = useState(false);
  const [review, setReview] = useState<PendingReview>();
  const [isDeciding, setIsDeciding] = useState(false);
  // A ref and not state, because the loop in `upgradeAll` runs on inside the closure of one
  // render. It would not see new state there, but it does see a changed ref.
  const isStopped = useRef(false);

  /** Returns whether the answer waits for the user. */
  const openReview = (answer: SkillDownloadResult, importSource?: ImportSource): boolean => {
    // All three are needed: the report is what the user judges, and `decide` has to send the id
    // back. A successful answer without them counts as finished.
    if (!answer.success || !answer.auditReport || !answer.pendingInstallId) return false;
    const opened = { report: answer.auditReport, pendingInstallId: answer.pendingInstallId, importSource };
    setReview(opened);
    reportSkillAction('security_report_open', reviewFields(opened));
    return true;
  };

  // The failure comes first, then the review, then success. With the action 'upgrade' the event is
  // 'upgrade_failed' or 'upgrade_success'; a held answer sends neither, just the
  // 'security_report_open' of `openReview`. The returned word lets `add` tell the three cases
  // apart.
  const conclude = (answer: SkillDownloadResult, { action, errorCode, failure, fields, importSource }: Flow) => {
    if (!answer.success) {
      // With `||` an empty error text also gives way to the translated one.
      setError(answer.error || t(failure));
      reportSkillAction(`${action}_failed`, { ...fields, result: 'failed', errorCode });
      return 'failed';
    }
    if (openReview(answer, importSource)) return 'held';
    reportSkillAction(`${action}_success`, { ...fields, result: 'success' });
    return 'done';
  };

  return {
    /** Id of the marketplace entry that is being installed. */
    installingId,
    upgrade,
    isAdding,
    review,
    isDeciding,

    async install(entry: MarketplaceSkill) {
      if (installingId || !entry.url) return;
      const fields = { activeTab, ...marketplaceFields(entry) };
      setInstallingId(entry.id);
      setError();
      reportSkillAction('marketplace_install_submit', fields);
      const answer = await skillService.downloadSkill(entry.url);
      conclude(answer, {
        action: 'marketplace_install',
        errorCode: 'install_failed',
        failure: 'skillInstallFailed',
        fields,
      });
      setInstallingId(undefined);
    },

    async upgradeOne(entry: MarketplaceSkill) {
      if (upgrade || !entry.url) return;
      const fields = { activeTab, ...marketplaceFields(entry) };
      setError();
      reportSkillAction('upgrade_submit', fields);
      // A single upgrade uses the same progress state as the bulk one, as 1 of 1, so that each
      // blocks the other while it runs.
      setUpgrade({ current: 1, total: 1, id: entry.id, name: entry.name });
      const answer = await skillService.upgradeSkill(entry.id, entry.url);
      conclude(answer, { action: 'upgrade', errorCode: 'upgrade_failed', failure: 'skillUpgradeFailed', fields });
      setUpgrade(undefined);
    },

    /** One after the other. Goes on after a failure, and ends at the first skill that has to be reviewed. */
    async upgradeAll(entries: MarketplaceSkill[]) {
      if (upgrade || entries.length === 0) return;
      const fields = { activeTab, updatableCount: entries.length };
      const failed: { name: string; reason: string }[] = [];
      setError();
      // The ref outlives a run. Without this reset, an earlier stop would end the new run before
      // its first entry.
      isStopped.current = false;
      reportSkillAction('upgrade_all_submit', fields);
      let isHeld = false;
      for (const [index, { id, name, url }] of entries.entries()) {
        // Tested before the progress moves on, so that neither a stop nor a review lets another
        // request start.
        if (isStopped.current || isHeld) break;
        setUpgrade({ current: index + 1, total: entries.length, id, name });
        const answer = await skillService.upgradeSkill(id, url);
        if (!answer.success) {
          console.warn('[SkillsManager] upgrade failed for', id, answer.error);
          failed.push({ name, reason: answer.error || t('skillUpgradeFailed') });
        }
        // A failed answer gives false here, so the loop goes on. With answers that fail, succeed
        // and need a review, the values are false, false and true, and a fourth entry is not
        // requested.
        isHeld = openReview(answer);
      }
      setUpgrade(undefined);
      if (failed.length > 0) {
        const names = failed.map(({ name }) => name).join(', ');
        // Names each skill that failed but gives just the first reason. If A fails with "Disk
        // full." and B with something else, the text lists "A, B" and "Disk full.".
        setError(t('skillUpgradesFailed', { names, reason: failed[0]!.reason }));
      }
      const result = isStopped.current ? 'cancel' : 'success';
      // A run that ended in a review reports no finish; what the user then chooses is reported by
      // `decide`.
      if (!isHeld) reportSkillAction('upgrade_all_finished', { ...fields, result });
    },

    /** The upgrade in progress still finishes. */
    stopUpgrades() {
      isStopped.current = true;
    },

    /** Returns whether it went well, which also means that the user now has to decide. */
    async add(source: string, importSource: ImportSource, importTab: string): Promise<boolean> {
      // Blank input returns false before the error text is cleared or an event is sent.
      if (isAdding || !source.trim()) return false;
      const fields = { sourceType: importSource, importTab };
      setIsAdding(true);
      setError();
      reportSkillAction('import_submit', { ...fields, activeTab });
      const answer = await skillService.downloadSkill(source.trim());
      setIsAdding(false);
      const outcome = conclude(answer, {
        action: 'import',
        errorCode: 'import_failed',
        failure: 'skillDownloadFailed',
        fields,
        importSource,
      });
      // A held import gets no toast yet. `decide` shows it once the installation is confirmed.
      if (outcome === 'done') showToast(t('skillImportSuccess'));
      return outcome !== 'failed';
    },

    /** Closes the review, whatever the answer. */
    async decide(action: SkillInstallAction) {
      if (!review || isDeciding) return;
      setIsDeciding(true);
      // The event goes out before the confirmation is answered, so for a choice other than
      // cancelling there is no result to report yet.
      const result = action === SkillInstallAction.Cancel ? 'cancel' : undefined;
      reportSkillAction('security_report_action', { ...reviewFields(review), securityAction: action, result });
      const answer = await skillService.confirmInstall(review.pendingInstallId, action);
      // The toast needs both a list of skills in the answer and an `importSource`. A review from
      // the marketplace has no source, so it closes without a toast.
      if (!answer.success) setError(answer.error || t('skillInstallFailed'));
      else if (answer.skills && review.importSource) showToast(t('skillImportSuccess'));
      setReview(undefined);
      setIsDeciding(false);
    },
  };
}

/**
 * Stands below the hook that uses it, which works because it is first read when one of the hook's
 * functions runs, after the module has been evaluated.
 */
const reviewFields = ({ report, importSource }: PendingReview): SkillActionFields => ({
  sourceType: importSource ?? 'marketplace',
  riskLevel: report.riskLevel,
  findingsCount: report.findings.length,
});
