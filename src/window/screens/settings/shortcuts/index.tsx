/*
 * Describes the shortcuts page to the settings. Two shortcut actions belong to it: its own and the
 * one that shows the shortcuts.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Keyboard } from 'lucide-react';
import type { SettingsPage } from '../page';
import { ShortcutsPage } from './ShortcutsPage';

export const shortcuts: SettingsPage = {
  key: 'shortcuts',
  label: 'shortcuts',
  icon: <Keyboard size={16} />,
  order: 120,
  Page: ShortcutsPage,
  shortcuts: [ShortcutAction.OpenSettingsShortcuts, ShortcutAction.ShowShortcuts],
};
