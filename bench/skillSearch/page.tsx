/*
 * Draws one of two pages, chosen by the hash: `#bare` gets a lone input, anything else the skills
 * manager with 1,000 skills in the store and 200 installed. Both record key delays and carry the
 * moving mark, so they differ only in what surrounds the field.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { installTestBridge } from '@support/windowBridge';
import { createRoot } from 'react-dom/client';
import { addMovingMark, recordKeyDelays } from '../support/keyDelays';

/** A search field: alone, or above many skills. */

const description = 'Does one thing well, and says in a sentence or two when the agent should use it.';

async function drawSkills(): Promise<void> {
  const marketplace = Array.from({ length: 1_000 }, (_, number): MarketplaceSkill => {
    const id = `store-skill-${number}`;
    return { id, name: id, description, tags: [], url: `https://a.example.com/${id}`, version: '1.0.0' };
  });
  // Installed before the window's modules are imported below, so that code they run on loading
  // already finds a bridge. The marketplace list travels as JSON text inside `data`, while the
  // second source answers with an empty page and no cursor.
  installTestBridge({
    'log:fromRenderer': () => undefined,
    'skills:fetchMarketplace': () => ({ success: true, data: JSON.stringify({ data: { value: { marketplace } } }) }),
    'skills:fetchClawHub': () => ({ success: true, page: { skills: [], nextCursor: null } }),
  });
  // Six modules are unpacked from seven imports; the style sheet comes last because it is loaded
  // only for its effect.
  const [{ Provider }, { SkillsManager }, { skillSlice }, { store }, { i18nService }, { installThemeStyles }] =
    await Promise.all([
      import('react-redux'),
      import('@window/screens/skills/SkillsManager'),
      import('@window/state/skillSlice'),
      import('@window/state/store'),
      import('@window/services/i18n'),
      import('@window/services/theme/page'),
      import('./page.css'),
    ]);
  installThemeStyles();
  i18nService.setLanguage('en', { persist: false });
  const skills = Array.from({ length: 200 }, (_, number) => {
    const id = `skill-${number}`;
    return { id, name: id, description, enabled: true, version: '1.0.0', updatedAt: 0, skillPath: `/s/${id}/SKILL.md` };
  });
  // These records hold only some of the fields of a `SkillRecord`, hence the double cast.
  store.dispatch(skillSlice.actions.setSkills(skills as unknown as SkillRecord[]));
  createRoot(document.getElementById('root')!).render(
    <Provider store={store}>
      <div style={{ height: '100vh', overflowY: 'auto' }}>
        <SkillsManager onCreateByChat={() => {}} />
      </div>
    </Provider>,
  );
  addMovingMark();
}

recordKeyDelays();
if (location.hash === '#bare') {
  document.body.append(document.createElement('input'));
  addMovingMark();
} else await drawSkills();
