/*
 * Pairs each shortcut action with what it does to the frame. `useGlobalShortcuts` fetches the list
 * at a key press, takes the first entry whose binding matches and calls its effect with the
 * current frame. Effects either call a frame command directly or raise a window event that another
 * part of the window handles. Fixed entries mix with ones derived from the settings pages, the
 * agent task slots and the main views; as views come last, they lose to any earlier action with
 * the same binding.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { AGENT_TASK_SLOT_SHORTCUT_ACTIONS } from '@window/services/shortcuts/commands';
import { CoworkShortcutDirection, CoworkUiEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { COWORK_VIEW } from '@window/state/frameSlice';
import { SETTINGS_PAGES } from '../../settings';
import type { FrameCommands } from '../mainView';
import { listMainViews } from '../views';

type Effect = (frame: FrameCommands) => void;

/** Raises an event after the view has been drawn, since only then does something listen for it. */
const onNextTurn = (raise: () => void) => void setTimeout(raise);

/**
 * Builds an effect for events that concern the sidebar: it shows the cowork view, opens the
 * sidebar and raises the event in the same turn. Task slots count from 1, so the third slot
 * action, index 2, raises `slot: 3`.
 */
const inSidebar =
  (raise: () => void): Effect =>
  frame => {
    frame.showView(COWORK_VIEW);
    frame.expandSidebar();
    raise();
  };

/** In the order in which keys are tried; the first that matches wins. */
export const listFrameShortcuts = (): [ShortcutAction, Effect][] => [
  [ShortcutAction.NewChat, frame => frame.newTask()],
  [ShortcutAction.Search, () => raiseWindowEvent(CoworkUiEvent.ShortcutSearch)],
  [ShortcutAction.Settings, frame => frame.showSettings()],
  ...SETTINGS_PAGES.flatMap(({ key, shortcuts }) =>
    shortcuts.map((action): [ShortcutAction, Effect] => [action, frame => frame.showSettings({ initialTab: key })]),
  ),
  [
    ShortcutAction.FocusPrompt,
    frame => {
      frame.showView(COWORK_VIEW);
      // `clear: false` goes along with the event, which is raised only after `showView` had a turn
      // to take effect.
      onNextTurn(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false }));
    },
  ],
  [ShortcutAction.StopCurrentTask, () => raiseWindowEvent(CoworkUiEvent.ShortcutStopSession)],
  [ShortcutAction.ToggleSidebar, frame => frame.toggleSidebar()],
  [
    ShortcutAction.ToggleArtifacts,
    frame => {
      // The switch comes first: from another view, the event would otherwise be raised before the
      // cowork view is there to hear it.
      frame.showView(COWORK_VIEW);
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
  ...listMainViews().flatMap(({ key, shortcut }): [ShortcutAction, Effect][] =>
    shortcut ? [[shortcut, frame => frame.showView(key)]] : [],
  ),
];
