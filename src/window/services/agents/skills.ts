import { HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { setActiveSkillIds } from '../skills/activeSkills';

/** A new task starts with the skills of its agent. */
export function activateCurrentAgentSkills(): void {
  const { agents, currentAgentId } = store.getState().agent;
  setActiveSkillIds(HOME_DRAFT_KEY, agents.find(({ id }) => id === currentAgentId)?.skillIds ?? []);
}
