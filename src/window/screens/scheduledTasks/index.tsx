/*
 * Describes the scheduled tasks as a main view, with the screen, the shortcut and the sidebar
 * entry that belong to it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { CalendarClock } from 'lucide-react';
import type { MainView } from '../frame/mainView';
import { ScheduledTasksView } from './ScheduledTasksView';

export const scheduledTasks: MainView = {
  key: 'scheduledTasks',
  needs: 'scheduledTasks',
  Screen: ScheduledTasksView,
  shortcut: ShortcutAction.OpenScheduledTasks,
  sidebar: { label: 'scheduledTasks', icon: <CalendarClock size={16} />, order: 10 },
};
