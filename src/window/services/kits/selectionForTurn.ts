import { activateCurrentAgentSkills } from '@window/services/agents/skills';
import { coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { kitSlice } from '@window/state/kitSlice';
import { store } from '@window/state/store';
import { setActiveSkillIds } from '../skills/activeSkills';
import { buildSelectedSkillRoutingPrompt } from '../skills/routingPrompt';
import { buildCoworkCapabilitySelection } from './capabilities';
import { buildSelectedKitContextPrompt } from './contextPrompt';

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

/** Tells the agent what was selected: kits first, then skills. Undefined if nothing was. */
export function promptForSelection(draftKey: string): string | undefined {
  const { cowork, skill, kit } = store.getState();
  const skillIds = cowork.draftSkillIds[draftKey] ?? [];
  const blocks = [
    buildSelectedKitContextPrompt({ ...kit, kitIds: cowork.draftKitIds[draftKey] ?? [] }),
    buildSelectedSkillRoutingPrompt(skillIds.flatMap(id => skill.skills.find(each => each.id === id) ?? [])),
  ];
  return blocks.filter(Boolean).join('\n\n') || undefined;
}

/** Skills and kits are selected for a single turn. The next new task begins with its agent's skills again. */
export function clearSelection(draftKey: string): void {
  if (draftKey === HOME_DRAFT_KEY) activateCurrentAgentSkills();
  else setActiveSkillIds(draftKey, []);
  store.dispatch(coworkSlice.actions.setDraftKitIds({ draftKey, kitIds: [] }));
  store.dispatch(kitSlice.actions.clearActiveKits());
}
