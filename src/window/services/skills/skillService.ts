/*
 * Passes requests about skills to the desktop bridge and puts the lists that come back into the
 * store, from which the window reads them. Failures reach the caller in different ways: loading
 * only logs them, switching a skill on or off rejects, and the requests that go through `answerOf`
 * resolve to an answer with `success: false`.
 */
import type { IpcResult } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';
import type { SkillDownloadResult, SkillInstallAction, SkillRecord } from '@shared/skills/records';
import { skillSlice } from '@window/state/skillSlice';
import { store } from '@window/state/store';
import { reportAnalytics } from '../analytics';
import { getSkillSource } from './analytics';

/** The window's requests about installed skills. Each answer with a new list shows it everywhere. */
export const skillService = {
  /** Shows an empty list if the skills cannot be loaded. */
  async loadSkills(): Promise<void> {
    try {
      const answer = await window.desktopBridge.skills.list();
      showSkills(answer.success ? answer.skills : []);
    } catch (error) {
      console.error('Failed to load skills:', error);
      showSkills([]);
    }
  },

  /** Throws the reason if it fails. */
  async setSkillEnabled(id: string, enabled: boolean): Promise<void> {
    try {
      // Must be read before the request, because `showSkills` replaces the list. It tells whether
      // the skill was already enabled, and stands in for the skill if the new list lacks it.
      const before = findSkill(id);
      const answer = await window.desktopBridge.skills.setEnabled({ id, enabled });
      // Thrown inside the `try`, so a refusal is logged and passed on just like a broken call.
      if (!answer.success) throw new Error(answer.error || 'Failed to update skill');
      showSkills(answer.skills);
      const skill = findSkill(id) ?? before;
      // Counts only a change to enabled: enabling a skill that was already enabled reports
      // nothing, nor does disabling one.
      if (enabled && skill && !before?.enabled) reportEnabled(skill);
    } catch (error) {
      console.error('Failed to update skill:', error);
      throw error;
    }
  },

  deleteSkill: (id: string): Promise<IpcResult<{ skills: SkillRecord[] }>> =>
    answerOf('Failed to delete skill', () => window.desktopBridge.skills.delete(id)),

  /** Installs from a path, an address or the name of a package. */
  downloadSkill: (source: string): Promise<SkillDownloadResult> =>
    answerOf('Failed to download skill', () => window.desktopBridge.skills.download(source)),

  upgradeSkill: (id: string, downloadUrl: string): Promise<SkillDownloadResult> =>
    answerOf('Failed to upgrade skill', () => window.desktopBridge.skills.upgrade(id, downloadUrl)),

  confirmInstall: (pendingId: string, action: SkillInstallAction): Promise<SkillDownloadResult> =>
    answerOf('Failed to confirm install', () => window.desktopBridge.skills.confirmInstall(pendingId, action)),
};

const showSkills = (skills: SkillRecord[]) => store.dispatch(skillSlice.actions.setSkills(skills));
const findSkill = (id: string) => store.getState().skill.skills.find(skill => skill.id === id);

/**
 * A success may come without a list; the skills already shown then stay as they are.
 */
type ListAnswer = { success: true; skills?: SkillRecord[] } | { success: false; error: string };

/**
 * Turns a rejected call into a failed answer, so callers have to look at `success` instead of
 * catching. A failure that the bridge itself answers with is returned unchanged and not logged.
 */
async function answerOf<Answer extends ListAnswer>(failure: string, ask: () => Promise<Answer>) {
  try {
    const answer = await ask();
    if (answer.success && answer.skills) showSkills(answer.skills);
    return answer;
  } catch (error) {
    console.error(`${failure}:`, error);
    return { success: false, error: errorText(error, failure) } as const;
  }
}

function reportEnabled(skill: SkillRecord): void {
  reportAnalytics({
    action: 'vudizizad_skill_enabled',
    skillId: skill.id,
    skillName: skill.name,
    skillSource: getSkillSource(skill),
    isBuiltIn: skill.isBuiltIn,
    isOfficial: skill.isOfficial,
    version: skill.version,
  });
}
