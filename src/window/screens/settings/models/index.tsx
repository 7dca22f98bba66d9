/*
 * Describes the model page of the settings, with its icon, its place and the shortcut that belongs
 * to it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Boxes } from 'lucide-react';
import type { SettingsPage } from '../page';
import { ModelSettingsSection } from './ModelSettingsSection';

export const models: SettingsPage = {
  key: 'model',
  label: 'settingsCustomModel',
  icon: <Boxes size={16} />,
  order: 40,
  Page: ModelSettingsSection,
  shortcuts: [ShortcutAction.OpenSettingsModel],
  isBare: true,
};
