/** Events that the frame raises for the conversation screens, mostly from shortcuts. */
export const CoworkUiEvent = {
  FocusInput: 'cowork:focus-input',
  ShortcutSearch: 'cowork:shortcut-search',
  ShortcutStopSession: 'cowork:shortcut-stop-session',
  ShortcutToggleArtifacts: 'cowork:shortcut-toggle-artifacts',
  ShortcutSwitchAgent: 'cowork:shortcut-switch-agent',
  ShortcutShowCurrentAgentTasks: 'cowork:shortcut-show-current-agent-tasks',
  ShortcutOpenAgentTaskSlot: 'cowork:shortcut-open-agent-task-slot',
  SelectSubagent: 'cowork:select-subagent',
  OpenShareOptions: 'cowork:open-share-options',
} as const;

export const CoworkShortcutDirection = { Previous: 'previous', Next: 'next' } as const;
export type CoworkShortcutDirection = (typeof CoworkShortcutDirection)[keyof typeof CoworkShortcutDirection];

/** Event names with the type of their detail. Screens talk to each other only through these events. */
export interface WindowEvents {
  'app:showToast': string | ErrorToast;
  'app:ask-ai': string;
  'config-updated': undefined;
  'theme:default-changed': { mode: 'light' | 'dark' | 'system'; themeId: string };
  [CoworkUiEvent.FocusInput]: { clear?: boolean; text?: string; resetCollaborationMode?: boolean } | undefined;
  [CoworkUiEvent.ShortcutSearch]: undefined;
  [CoworkUiEvent.ShortcutStopSession]: undefined;
  [CoworkUiEvent.ShortcutToggleArtifacts]: undefined;
  [CoworkUiEvent.ShortcutSwitchAgent]: { direction: CoworkShortcutDirection };
  [CoworkUiEvent.ShortcutShowCurrentAgentTasks]: undefined;
  [CoworkUiEvent.ShortcutOpenAgentTaskSlot]: { slot: number };
  /** The id of a run, or null for the list of all. */
  [CoworkUiEvent.SelectSubagent]: string | null;
  [CoworkUiEvent.OpenShareOptions]: { sessionId: string };
}

/** An error stays longer than other toasts, since there is more to read. */
export interface ErrorToast {
  error: string;
}

type Detail<Name extends keyof WindowEvents> = undefined extends WindowEvents[Name]
  ? [detail?: WindowEvents[Name]]
  : [detail: WindowEvents[Name]];

export function raiseWindowEvent<Name extends keyof WindowEvents>(name: Name, ...[detail]: Detail<Name>): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Returns a function that removes the listener. */
export function onWindowEvent<Name extends keyof WindowEvents>(
  name: Name,
  listener: (detail: WindowEvents[Name]) => void,
): () => void {
  const receive = (event: Event) => listener((event as CustomEvent<WindowEvents[Name]>).detail);
  window.addEventListener(name, receive);
  return () => window.removeEventListener(name, receive);
}

export function showToast(text: string): void {
  raiseWindowEvent('app:showToast', text);
}

export function showErrorToast(error: string): void {
  raiseWindowEvent('app:showToast', { error });
}

/**
 * Call this after closing a dialog or panel. If the button that opened it is gone, nothing has the focus and typing
 * would be lost.
 */
export function focusComposerIfNothingElse(): void {
  setTimeout(() => {
    if (document.activeElement === document.body) raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
  });
}
