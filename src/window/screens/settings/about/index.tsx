/*
 * Describes the page for the settings dialog, which sorts by ascending `order`, so 130 comes after
 * a page with 20.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Info } from 'lucide-react';
import type { SettingsPage } from '../page';
import { AboutPage } from './AboutPage';

export const about: SettingsPage = {
  key: 'about',
  label: 'about',
  icon: <Info size={16} />,
  order: 130,
  Page: AboutPage,
  shortcuts: [ShortcutAction.OpenSettingsAbout],
};
