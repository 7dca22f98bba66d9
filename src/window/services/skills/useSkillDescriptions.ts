import type { SkillRecord } from '@shared/skills/records';
import { isOffered } from '@window/services/capabilities';
import { useEffect, useState } from 'react';
import { useLanguage } from '../i18n';
import { skillMarketplace } from './marketplace';

/**
 * Returns what describes a skill in the user's language. Skills describe themselves in English, so in Chinese there is
 * no description until the catalogues were asked. A browser can't ask them.
 */
export function useSkillDescriptions(): (skill: SkillRecord) => string {
  const language = useLanguage();
  const [isReady, setIsReady] = useState(
    () => !isOffered('skillsManagement') || skillMarketplace.hasLocalizedSkillDescriptions(),
  );
  useEffect(() => {
    if (!isReady) void skillMarketplace.fetchMarketplaceSkills().finally(() => setIsReady(true));
  }, [isReady]);
  return skill => (isReady || language !== 'zh' ? skillMarketplace.getLocalizedSkillDescription(skill) : '');
}
