import type { ShortcutAction } from '@shared/app/shortcuts';
import type { TextKey } from '@window/texts';
import {
  type ComponentType,
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useRef,
} from 'react';

/** One page of the settings. `pages.ts` lists them. */
export interface SettingsPage {
  /** Requests to open the settings name it, so it never changes. */
  key: string;
  label: TextKey;
  icon: ReactNode;
  /** Lower orders stand higher. */
  order: number;
  /** Stays mounted once it was opened, until the settings are closed. */
  Page: ComponentType;
  /** Each of them opens the page. */
  shortcuts: ShortcutAction[];
  /** The page draws up to its edges and scrolls by itself. */
  isBare?: boolean;
  /** Without an account service the page is not shown. */
  needsAccountService?: boolean;
}

export interface PendingChange {
  hasChanges: boolean;
  save(): Promise<void>;
}

/** What a page can ask of the dialog around it. */
export interface SettingsDialogCommands {
  /** Those that the user can turn to. */
  pages: readonly SettingsPage[];
  /** False while another page stands in front. */
  isPageShown: boolean;
  /** Shows an error above the page, or as a toast once the settings are closed. */
  fail(text: string): void;
  /** Shows a text above the page until it is closed, or as a toast once the settings are closed. */
  notify(text: string): void;
  clearBanners(): void;
  /** Turns to the page with this key. */
  openPage(key: string): void;
  /** Returns what removes the change again. */
  addPendingChange(change: RefObject<PendingChange>): () => void;
  /** Says whether the page has a button of its own that matters more than "Save". */
  setHasMainButton(hasOne: boolean): void;
}

const DialogContext = createContext<SettingsDialogCommands | null>(null);
export const SettingsDialogProvider = DialogContext.Provider;

export function useSettingsDialog(): SettingsDialogCommands {
  const dialog = useContext(DialogContext);
  if (!dialog) throw new Error('There is no settings dialog around this page.');
  return dialog;
}

/**
 * Lets a page's changes wait for "Save". `save` also checks them: it throws an error with the reason when they cannot be
 * stored, and the dialog shows it on this page.
 */
export function usePendingChange(hasChanges: boolean, save: () => Promise<void>): void {
  const { addPendingChange } = useSettingsDialog();
  const change = useRef<PendingChange>({ hasChanges, save });
  change.current = { hasChanges, save };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the dialog stays the same as long as the page lives
  useEffect(() => addPendingChange(change), []);
}

/** Makes "Save" step back while the page has a button that matters more. */
export function useMainButton(hasOne: boolean): void {
  const { setHasMainButton } = useSettingsDialog();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the dialog stays the same as long as the page lives
  useEffect(() => setHasMainButton(hasOne), [hasOne]);
}
