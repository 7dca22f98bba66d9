/*
 * Registers the browser page with the settings dialog: its tab label, icon, place in the order and
 * shortcut action.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Globe } from 'lucide-react';
import type { SettingsPage } from '../page';
import { BrowserPage } from './BrowserPage';

export const browser: SettingsPage = {
  key: 'browserWebAccess',
  label: 'browserWebAccessTab',
  icon: <Globe size={16} />,
  order: 70,
  Page: BrowserPage,
  shortcuts: [ShortcutAction.OpenSettingsBrowser],
};
