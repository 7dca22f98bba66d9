/*
 * Offers the dreaming page to the settings screen, along with its place in the order and the
 * shortcut action tied to it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { MoonStar } from 'lucide-react';
import type { SettingsPage } from '../page';
import { DreamingPage } from './DreamingPage';

export const dreaming: SettingsPage = {
  key: 'coworkDreaming',
  label: 'coworkMemoryTabDreaming',
  icon: <MoonStar size={16} />,
  order: 100,
  Page: DreamingPage,
  shortcuts: [ShortcutAction.OpenSettingsDreaming],
};
