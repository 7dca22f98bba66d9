/*
 * Lays out the skills page: a title bar above a scrolling area that holds the skill manager. The
 * manager does the work; this page only supplies the handover to a chat that writes a skill.
 */
import { t } from '@window/services/i18n';
import { SKILL_CREATOR_ID, setActiveSkillIds } from '@window/services/skills';
import { raiseWindowEvent } from '@window/services/windowEvents';
import { HOME_DRAFT_KEY } from '@window/state/cowork';
import { MainTopBar } from '../frame';
import { SkillsManager } from './SkillsManager';

export function SkillsView() {
  return (
    <div data-skin-management-page="true" className="flex min-h-0 flex-1 flex-col">
      <MainTopBar title={t('skills')} />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <SkillsManager
          onCreateByChat={() => {
            // The event carries the prompt text, while the skill for writing skills is activated
            // separately, under the key of the home draft.
            raiseWindowEvent('app:ask-ai', t('skillCreatePrompt'));
            setActiveSkillIds(HOME_DRAFT_KEY, [SKILL_CREATOR_ID]);
          }}
        />
      </div>
    </div>
  );
}
