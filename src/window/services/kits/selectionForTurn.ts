import { coworkSlice } from '@window/state/cowork';
import { kitSlice } from '@window/state/kitSlice';
import { skillSlice } from '@window/state/skillSlice';
import { store } from '@window/state/store';
import { buildCoworkCapabilitySelection } from './capabilities';

const orNone = (ids: string[]) => (ids.length > 0 ? ids : undefined);

/** What the skills and kits of a draft add to the request for its turn. */
export function selectionForTurn(draftKey: string, isPlanning: boolean) {
  const { cowork, skill, kit } = store.getState();
  const kitIds = cowork.draftKitIds[draftKey] ?? [];
  const { directSkillIds, runtimeSkillIds, kitReferences, resolvedKitCapabilities } = buildCoworkCapabilitySelection(
    cowork.draftSkillIds[draftKey] ?? [],
    kitIds,
    skill.skills,
    kit.installedKits,
    kit.marketplaceKits,
  );
  return {
    activeSkillIds: orNone(directSkillIds),
    // A planning turn uses no skills. It needs the empty list: without one it would get the skills of its message.
    runtimeSkillIds: isPlanning ? [] : orNone(runtimeSkillIds),
    ...(kitIds.length > 0 && { kitIds, kitReferences, resolvedKitCapabilities }),
  };
}

/** Skills and kits are selected for a single turn. */
export function clearSelection(draftKey: string): void {
  store.dispatch(coworkSlice.actions.setDraftSkillIds({ draftKey, skillIds: [] }));
  store.dispatch(coworkSlice.actions.setDraftKitIds({ draftKey, kitIds: [] }));
  store.dispatch(skillSlice.actions.clearActiveSkills());
  store.dispatch(kitSlice.actions.clearActiveKits());
}
