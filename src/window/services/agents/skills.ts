import { skillSlice } from '@window/state/skillSlice';
import { store } from '@window/state/store';

const { setActiveSkillIds, clearActiveSkills } = skillSlice.actions;

/** A new task starts with the skills of its agent. */
export function activateCurrentAgentSkills(): void {
  const { agents, currentAgentId } = store.getState().agent;
  const { skillIds = [] } = agents.find(({ id }) => id === currentAgentId) ?? {};
  store.dispatch(skillIds.length > 0 ? setActiveSkillIds(skillIds) : clearActiveSkills());
}
