/*
 * Describes the general page for the settings: its key, label, icon, place in the order, component
 * and shortcut.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { SlidersHorizontal } from 'lucide-react';
import type { SettingsPage } from '../page';
import { GeneralPage } from './GeneralPage';

export const general: SettingsPage = {
  key: 'general',
  label: 'general',
  icon: <SlidersHorizontal size={16} />,
  order: 10,
  Page: GeneralPage,
  shortcuts: [ShortcutAction.OpenSettingsGeneral],
};
