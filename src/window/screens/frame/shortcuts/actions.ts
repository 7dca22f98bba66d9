import { ShortcutAction } from '@shared/app/shortcuts';
import { AGENT_TASK_SLOT_SHORTCUT_ACTIONS } from '@window/services/shortcuts/commands';
import { CoworkShortcutDirection, CoworkUiEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { SETTINGS_TABS } from '../../settings/tabs';

/** What shortcuts can do to the frame. */
export interface FrameCommands {
  newTask(): void;
  showSettings(initialTab?: string): void;
  showCowork(): void;
  toggleSidebar(): void;
  expandSidebar(): void;
}

type Effect = (frame: FrameCommands) => void;

/** The twelve actions that open a settings tab, with the tab's key. */
export const SETTINGS_TAB_SHORTCUT_ACTIONS: readonly [ShortcutAction, string][] = [
  [ShortcutAction.OpenSettingsGeneral, 'general'],
  [ShortcutAction.OpenSettingsAppearance, 'appearance'],
  [ShortcutAction.OpenSettingsAgentEngine, 'coworkAgentEngine'],
  [ShortcutAction.OpenSettingsModel, 'model'],
  [ShortcutAction.OpenSettingsIm, 'im'],
  [ShortcutAction.OpenSettingsBrowser, 'browserWebAccess'],
  [ShortcutAction.OpenSettingsEmail, 'email'],
  [ShortcutAction.OpenSettingsMemory, 'coworkMemory'],
  [ShortcutAction.OpenSettingsDreaming, 'coworkDreaming'],
  [ShortcutAction.OpenSettingsPlugins, 'plugins'],
  [ShortcutAction.OpenSettingsShortcuts, 'shortcuts'],
  [ShortcutAction.OpenSettingsAbout, 'about'],
];

/** For events whose listener is there only once the view has been drawn. */
const onNextTurn = (raise: () => void) => void setTimeout(raise);

const inSidebar =
  (raise: () => void): Effect =>
  frame => {
    frame.showCowork();
    frame.expandSidebar();
    raise();
  };

const hasSettingsTab = (key: string) => SETTINGS_TABS.some(tab => tab.key === key);

/** A key for a page that does not exist does nothing. */
const settingsTab = (action: ShortcutAction, key: string): [ShortcutAction, Effect][] =>
  hasSettingsTab(key) ? [[action, frame => frame.showSettings(key)]] : [];

/** In the order in which keys are tried; the first that matches wins. */
export const FRAME_SHORTCUTS: readonly [ShortcutAction, Effect][] = [
  [ShortcutAction.NewChat, frame => frame.newTask()],
  [ShortcutAction.Search, () => raiseWindowEvent(CoworkUiEvent.ShortcutSearch)],
  [ShortcutAction.Settings, frame => frame.showSettings()],
  ...settingsTab(ShortcutAction.ShowShortcuts, 'shortcuts'),
  ...SETTINGS_TAB_SHORTCUT_ACTIONS.flatMap(([action, key]) => settingsTab(action, key)),
  [
    ShortcutAction.FocusPrompt,
    frame => {
      frame.showCowork();
      onNextTurn(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false }));
    },
  ],
  [ShortcutAction.StopCurrentTask, () => raiseWindowEvent(CoworkUiEvent.ShortcutStopSession)],
  [ShortcutAction.ToggleSidebar, frame => frame.toggleSidebar()],
  [
    ShortcutAction.ToggleArtifacts,
    frame => {
      frame.showCowork();
      onNextTurn(() => raiseWindowEvent(CoworkUiEvent.ShortcutToggleArtifacts));
    },
  ],
  [
    ShortcutAction.PreviousAgent,
    inSidebar(() =>
      raiseWindowEvent(CoworkUiEvent.ShortcutSwitchAgent, { direction: CoworkShortcutDirection.Previous }),
    ),
  ],
  [
    ShortcutAction.NextAgent,
    inSidebar(() => raiseWindowEvent(CoworkUiEvent.ShortcutSwitchAgent, { direction: CoworkShortcutDirection.Next })),
  ],
  [
    ShortcutAction.ShowCurrentAgentTasks,
    inSidebar(() => raiseWindowEvent(CoworkUiEvent.ShortcutShowCurrentAgentTasks)),
  ],
  ...AGENT_TASK_SLOT_SHORTCUT_ACTIONS.map((action, index): [ShortcutAction, Effect] => [
    action,
    inSidebar(() => raiseWindowEvent(CoworkUiEvent.ShortcutOpenAgentTaskSlot, { slot: index + 1 })),
  ]),
  [ShortcutAction.OpenCowork, frame => frame.showCowork()],
];
