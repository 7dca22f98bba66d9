/*
 * Describes the page for the settings dialog; its `order` of 20 places it ahead of the about page
 * with 130.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Palette } from 'lucide-react';
import type { SettingsPage } from '../page';
import { AppearancePage } from './AppearancePage';

export const appearance: SettingsPage = {
  key: 'appearance',
  label: 'appearance',
  icon: <Palette size={16} />,
  order: 20,
  Page: AppearancePage,
  shortcuts: [ShortcutAction.OpenSettingsAppearance],
};
