import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { SkillRecord } from '@shared/skills/records';

export interface SkillState {
  skills: SkillRecord[];
  /** Selected for the next turn, first choice first. */
  activeSkillIds: string[];
}

const initialState: SkillState = { skills: [], activeSkillIds: [] };

export const skillSlice = createSlice({
  name: 'skill',
  initialState,
  reducers: {
    setSkills(state, { payload }: PayloadAction<SkillRecord[]>) {
      const listed = new Set(payload.map(skill => skill.id));
      state.skills = payload;
      state.activeSkillIds = state.activeSkillIds.filter(id => listed.has(id));
    },
    addSkill(state, { payload }: PayloadAction<SkillRecord>) {
      state.skills.push(payload);
    },
    updateSkill(state, { payload }: PayloadAction<{ id: string; updates: Partial<SkillRecord> }>) {
      const skill = state.skills.find(({ id }) => id === payload.id);
      if (skill) Object.assign(skill, payload.updates);
    },
    deleteSkill(state, { payload }: PayloadAction<string>) {
      state.skills = state.skills.filter(skill => skill.id !== payload);
      state.activeSkillIds = state.activeSkillIds.filter(id => id !== payload);
    },
    toggleSkill(state, { payload }: PayloadAction<string>) {
      const skill = state.skills.find(({ id }) => id === payload);
      if (skill) skill.enabled = !skill.enabled;
    },
    toggleActiveSkill(state, { payload }: PayloadAction<string>) {
      const others = state.activeSkillIds.filter(id => id !== payload);
      state.activeSkillIds = others.length < state.activeSkillIds.length ? others : [...others, payload];
    },
    setActiveSkillIds(state, { payload }: PayloadAction<string[]>) {
      state.activeSkillIds = payload;
    },
    clearActiveSkills(state) {
      state.activeSkillIds = [];
    },
  },
});
