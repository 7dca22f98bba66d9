/*
 * Registers the memory page with the settings dialog: its key, title, icon, place in the order and
 * the shortcut belonging to it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Brain } from 'lucide-react';
import type { SettingsPage } from '../page';
import { MemoryPage } from './MemoryPage';

export const memory: SettingsPage = {
  key: 'coworkMemory',
  label: 'coworkMemoryTitle',
  icon: <Brain size={16} />,
  order: 90,
  Page: MemoryPage,
  shortcuts: [ShortcutAction.OpenSettingsMemory],
};
