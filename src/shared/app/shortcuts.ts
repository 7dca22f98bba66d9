/*
 * Lists the actions that can have a shortcut and derives the default key combination of each. The
 * defaults are built by walking over all values of `ShortcutAction` and looking each one up in
 * `BOUND`, so an action added to the list gets an entry without further work. Its entry stays
 * empty until `BOUND` names a combination.
 */
import type { ValueOf } from '../valueOf';

/** Actions that can have a keyboard shortcut. The values are stored, so they never change. */
export const ShortcutAction = {
  NewChat: 'newChat',
  Search: 'search',
  Settings: 'settings',
  SendMessage: 'sendMessage',
  ShowShortcuts: 'showShortcuts',
  FocusPrompt: 'focusPrompt',
  StopCurrentTask: 'stopCurrentTask',
  ToggleSidebar: 'toggleSidebar',
  ToggleArtifacts: 'toggleArtifacts',
  PreviousAgent: 'previousAgent',
  NextAgent: 'nextAgent',
  ShowCurrentAgentTasks: 'showCurrentAgentTasks',
  OpenAgentTask1: 'openAgentTask1',
  OpenAgentTask2: 'openAgentTask2',
  OpenAgentTask3: 'openAgentTask3',
  OpenAgentTask4: 'openAgentTask4',
  OpenAgentTask5: 'openAgentTask5',
  OpenAgentTask6: 'openAgentTask6',
  OpenAgentTask7: 'openAgentTask7',
  OpenAgentTask8: 'openAgentTask8',
  OpenAgentTask9: 'openAgentTask9',
  OpenCowork: 'openCowork',
  OpenScheduledTasks: 'openScheduledTasks',
  OpenKits: 'openKits',
  OpenSkills: 'openSkills',
  OpenMcp: 'openMcp',
  OpenSettingsGeneral: 'openSettingsGeneral',
  OpenSettingsAppearance: 'openSettingsAppearance',
  OpenSettingsAgentEngine: 'openSettingsAgentEngine',
  OpenSettingsModel: 'openSettingsModel',
  OpenSettingsIm: 'openSettingsIm',
  OpenSettingsBrowser: 'openSettingsBrowser',
  OpenSettingsEmail: 'openSettingsEmail',
  OpenSettingsMemory: 'openSettingsMemory',
  OpenSettingsDreaming: 'openSettingsDreaming',
  OpenSettingsPlugins: 'openSettingsPlugins',
  OpenSettingsShortcuts: 'openSettingsShortcuts',
  OpenSettingsAbout: 'openSettingsAbout',
} as const;
export type ShortcutAction = ValueOf<typeof ShortcutAction>;

/**
 * Keys are the stored values, not the member names: `openCowork` gives 'CommandOrControl+1', while
 * `openAgentTask1` has no entry here and so becomes ''. Being partial, the record lets an action
 * go unbound without a compile error, but a key that is no action is refused. No combination
 * occurs twice, which a new entry should keep, since one key press could otherwise mean two
 * actions.
 */
const BOUND: Partial<Record<ShortcutAction, string>> = {
  newChat: 'CommandOrControl+N',
  search: 'CommandOrControl+F',
  settings: 'CommandOrControl+,',
  sendMessage: 'Enter',
  showShortcuts: 'CommandOrControl+/',
  focusPrompt: 'CommandOrControl+K',
  stopCurrentTask: 'CommandOrControl+.',
  toggleSidebar: 'CommandOrControl+B',
  toggleArtifacts: 'CommandOrControl+Shift+B',
  openCowork: 'CommandOrControl+1',
  openScheduledTasks: 'CommandOrControl+2',
  openKits: 'CommandOrControl+3',
  openSkills: 'CommandOrControl+4',
  openMcp: 'CommandOrControl+5',
};

/** Action to key combination; an empty text means none. */
export const defaultShortcuts = Object.fromEntries(
  Object.values(ShortcutAction).map(action => [action, BOUND[action] ?? '']),
) as Record<ShortcutAction, string>;
