import type { SkillRecord } from '@shared/skills/records';
import { coworkSlice } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { useMemo } from 'react';

const NONE: string[] = [];

/** The skills that are chosen for a draft's next turn, first choice first. One that was deleted meanwhile is left out. */
export function useActiveSkills(draftKey: string): SkillRecord[] {
  const ids = useAppSelector(({ cowork }) => cowork.draftSkillIds[draftKey]) ?? NONE;
  const skills = useAppSelector(({ skill }) => skill.skills);
  return useMemo(() => ids.flatMap(id => skills.find(skill => skill.id === id) ?? []), [ids, skills]);
}

export function setActiveSkillIds(draftKey: string, skillIds: string[]): void {
  store.dispatch(coworkSlice.actions.setDraftSkillIds({ draftKey, skillIds }));
}

export function toggleActiveSkill(draftKey: string, id: string): void {
  const active = store.getState().cowork.draftSkillIds[draftKey] ?? NONE;
  setActiveSkillIds(draftKey, active.includes(id) ? active.filter(other => other !== id) : [...active, id]);
}
