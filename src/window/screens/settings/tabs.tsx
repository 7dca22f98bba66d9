import type { ValueOf } from '@shared/valueOf';
import type { TextKey } from '@window/texts';
import { Boxes, Palette, SlidersHorizontal } from 'lucide-react';
import type { ReactNode } from 'react';

export const SettingsTabKey = { General: 'general', Appearance: 'appearance', Model: 'model' } as const;
export type SettingsTabKey = ValueOf<typeof SettingsTabKey>;

/** In the order in which they stand. */
export const SETTINGS_TABS: { key: SettingsTabKey; label: TextKey; icon: ReactNode }[] = [
  { key: SettingsTabKey.General, label: 'general', icon: <SlidersHorizontal size={16} /> },
  { key: SettingsTabKey.Appearance, label: 'appearance', icon: <Palette size={16} /> },
  { key: SettingsTabKey.Model, label: 'settingsCustomModel', icon: <Boxes size={16} /> },
];

/** The tab that a request means; requests may name one that does not exist here. */
export const findTab = (key?: string): SettingsTabKey =>
  SETTINGS_TABS.find(tab => tab.key === key)?.key ?? SettingsTabKey.General;
