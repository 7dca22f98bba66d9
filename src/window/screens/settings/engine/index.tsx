/*
 * Describes the agent engine page for the settings: its key, label, icon, place in the order,
 * component and shortcut.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Cpu } from 'lucide-react';
import type { SettingsPage } from '../page';
import { EnginePage } from './EnginePage';

export const engine: SettingsPage = {
  key: 'coworkAgentEngine',
  label: 'coworkAgentEngine',
  icon: <Cpu size={16} />,
  order: 30,
  Page: EnginePage,
  shortcuts: [ShortcutAction.OpenSettingsAgentEngine],
};
