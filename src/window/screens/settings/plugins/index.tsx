/*
 * Describes the plug-ins page to the settings: its key, label, icon, order, component and the
 * shortcut action that belongs to it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Blocks } from 'lucide-react';
import type { SettingsPage } from '../page';
import { PluginsSettings } from './PluginsSettings';

export const plugins: SettingsPage = {
  key: 'plugins',
  label: 'pluginsTab',
  icon: <Blocks size={16} />,
  order: 110,
  Page: PluginsSettings,
  shortcuts: [ShortcutAction.OpenSettingsPlugins],
};
