/*
 * Describes the skills page as a main view: its screen, its shortcut and its place in the sidebar.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { GraduationCap } from 'lucide-react';
import type { MainView } from '../frame/mainView';
import { SkillsView } from './SkillsView';

export const skills: MainView = {
  key: 'skills',
  needs: 'skillsManagement',
  Screen: SkillsView,
  shortcut: ShortcutAction.OpenSkills,
  sidebar: { label: 'skills', icon: <GraduationCap size={16} />, order: 30 },
};
