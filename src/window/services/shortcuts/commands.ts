/*
 * Lists the commands that have shortcuts as static data, grouped under titles in the order they
 * are shown. Small builders pair an action with the keys of its texts, the groups are put together
 * from them once when the module loads, and the lookup by action is derived from the finished
 * groups. A command therefore gets into the lookup by being placed in a group. Builders and task
 * slots must stand above the groups, since the groups use them while the module is still loading.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import type { TextKey } from '@window/texts';

/**
 * Holds keys of texts instead of the texts themselves, so this list, which is built once, does not
 * depend on the language chosen at that moment.
 */
export interface ShortcutCommand {
  /**
   * Identifies the command: SHORTCUT_COMMANDS is keyed by it, so an action belongs in one group
   * and there once.
   */
  action: ShortcutAction;
  /**
   * Need not be unique. The nine task slots share one label and differ just in the number in
   * `params`.
   */
  labelKey: TextKey;
  descriptionKey: TextKey;
  /** Fills placeholders of both texts. */
  params?: Record<string, number>;
  /** The send key is chosen from a list, not recorded. */
  kind?: 'send';
}

/**
 * The order of `commands` carries meaning, because the lookup map takes it over as well.
 */
export interface ShortcutCommandGroup {
  titleKey: TextKey;
  commands: readonly ShortcutCommand[];
  /** Each command opens a page of the settings, which may not be there. */
  opensSettings?: boolean;
}

/**
 * Leaves `params` and `kind` unset. An entry that needs one spreads the result and adds the field,
 * as SendMessage does with `kind: 'send'`.
 */
const command = (action: ShortcutAction, labelKey: TextKey, descriptionKey: TextKey): ShortcutCommand => ({
  action,
  labelKey,
  descriptionKey,
});

/**
 * Gives the settings pages one description in common, so only the label tells them apart.
 */
const settingsTab = (action: ShortcutAction, labelKey: TextKey) =>
  command(action, labelKey, 'shortcutDescOpenSettingsTab');

/** The n-th action opens the n-th task. */
export const AGENT_TASK_SLOT_SHORTCUT_ACTIONS: readonly ShortcutAction[] = [
  ShortcutAction.OpenAgentTask1,
  ShortcutAction.OpenAgentTask2,
  ShortcutAction.OpenAgentTask3,
  ShortcutAction.OpenAgentTask4,
  ShortcutAction.OpenAgentTask5,
  ShortcutAction.OpenAgentTask6,
  ShortcutAction.OpenAgentTask7,
  ShortcutAction.OpenAgentTask8,
  ShortcutAction.OpenAgentTask9,
];

/**
 * The number shown comes from the position in the array, not from the action's name:
 * OpenAgentTask1 at index 0 gets 1 and OpenAgentTask9 at index 8 gets 9. Reordering the actions
 * would therefore renumber the labels too.
 */
const taskSlots = AGENT_TASK_SLOT_SHORTCUT_ACTIONS.map((action, index) => ({
  ...command(action, 'shortcutOpenAgentTask', 'shortcutDescOpenAgentTask'),
  params: { number: index + 1 },
}));

/** The shortcuts tab, from top to bottom. */
export const SHORTCUT_COMMAND_GROUPS: readonly ShortcutCommandGroup[] = [
  {
    titleKey: 'shortcutGroupCowork',
    commands: [
      command(ShortcutAction.NewChat, 'newChat', 'shortcutDescNewChat'),
      command(ShortcutAction.FocusPrompt, 'shortcutFocusPrompt', 'shortcutDescFocusPrompt'),
      command(ShortcutAction.StopCurrentTask, 'shortcutStopCurrentTask', 'shortcutDescStopCurrentTask'),
      command(ShortcutAction.Search, 'search', 'shortcutDescSearch'),
      command(ShortcutAction.ToggleArtifacts, 'shortcutToggleArtifacts', 'shortcutDescToggleArtifacts'),
      { ...command(ShortcutAction.SendMessage, 'sendMessageShortcut', 'shortcutDescSendMessage'), kind: 'send' },
    ],
  },
  {
    titleKey: 'shortcutGroupNavigation',
    commands: [
      command(ShortcutAction.OpenCowork, 'shortcutOpenCowork', 'shortcutDescOpenCowork'),
      command(ShortcutAction.OpenScheduledTasks, 'shortcutOpenScheduledTasks', 'shortcutDescOpenScheduledTasks'),
      command(ShortcutAction.OpenKits, 'shortcutOpenKits', 'shortcutDescOpenKits'),
      command(ShortcutAction.OpenSkills, 'shortcutOpenSkills', 'shortcutDescOpenSkills'),
      command(ShortcutAction.OpenMcp, 'shortcutOpenMcp', 'shortcutDescOpenMcp'),
      command(ShortcutAction.ToggleSidebar, 'shortcutToggleSidebar', 'shortcutDescToggleSidebar'),
    ],
  },
  {
    titleKey: 'shortcutGroupApp',
    commands: [
      command(ShortcutAction.Settings, 'openSettings', 'shortcutDescSettings'),
      command(ShortcutAction.ShowShortcuts, 'shortcutShowShortcuts', 'shortcutDescShowShortcuts'),
    ],
  },
  {
    titleKey: 'shortcutGroupAgent',
    commands: [
      command(ShortcutAction.PreviousAgent, 'shortcutPreviousAgent', 'shortcutDescPreviousAgent'),
      command(ShortcutAction.NextAgent, 'shortcutNextAgent', 'shortcutDescNextAgent'),
      command(
        ShortcutAction.ShowCurrentAgentTasks,
        'shortcutShowCurrentAgentTasks',
        'shortcutDescShowCurrentAgentTasks',
      ),
      ...taskSlots,
    ],
  },
  {
    titleKey: 'shortcutGroupSettingsTabs',
    opensSettings: true,
    commands: [
      settingsTab(ShortcutAction.OpenSettingsGeneral, 'shortcutOpenSettingsGeneral'),
      settingsTab(ShortcutAction.OpenSettingsAppearance, 'shortcutOpenSettingsAppearance'),
      settingsTab(ShortcutAction.OpenSettingsAgentEngine, 'shortcutOpenSettingsAgentEngine'),
      settingsTab(ShortcutAction.OpenSettingsModel, 'shortcutOpenSettingsModel'),
      settingsTab(ShortcutAction.OpenSettingsIm, 'shortcutOpenSettingsIm'),
      settingsTab(ShortcutAction.OpenSettingsBrowser, 'shortcutOpenSettingsBrowser'),
      settingsTab(ShortcutAction.OpenSettingsEmail, 'shortcutOpenSettingsEmail'),
      settingsTab(ShortcutAction.OpenSettingsMemory, 'shortcutOpenSettingsMemory'),
      settingsTab(ShortcutAction.OpenSettingsDreaming, 'shortcutOpenSettingsDreaming'),
      settingsTab(ShortcutAction.OpenSettingsPlugins, 'shortcutOpenSettingsPlugins'),
      settingsTab(ShortcutAction.OpenSettingsShortcuts, 'shortcutOpenSettingsShortcuts'),
      settingsTab(ShortcutAction.OpenSettingsAbout, 'shortcutOpenSettingsAbout'),
    ],
  },
];

/**
 * Flattening keeps the order of the groups, so iteration runs from NewChat to OpenSettingsAbout. A
 * test compares the keys with the values of ShortcutAction, so an action that is added without a
 * command here fails there.
 */
export const SHORTCUT_COMMANDS: ReadonlyMap<ShortcutAction, ShortcutCommand> = new Map(
  SHORTCUT_COMMAND_GROUPS.flatMap(group => group.commands).map(command => [command.action, command]),
);

/** Keys that can send a message. With an empty value only the button sends. */
export const SEND_KEY_OPTIONS = [
  { value: 'Enter', label: 'Enter', macLabel: 'Enter' },
  { value: 'Shift+Enter', label: 'Shift+Enter', macLabel: 'Shift+Enter' },
  { value: 'Ctrl+Enter', label: 'Ctrl+Enter', macLabel: 'Cmd+Enter' },
  { value: 'Alt+Enter', label: 'Alt+Enter', macLabel: 'Option+Enter' },
] as const;
