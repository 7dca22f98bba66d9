import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { SkillRecord } from '@shared/skills/records';

/** What is chosen for the next turn belongs to its draft. */
export interface SkillState {
  skills: SkillRecord[];
}

const initialState: SkillState = { skills: [] };

export const skillSlice = createSlice({
  name: 'skill',
  initialState,
  reducers: {
    setSkills(state, { payload }: PayloadAction<SkillRecord[]>) {
      state.skills = payload;
    },
  },
});
