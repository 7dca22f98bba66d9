/*
 * Registers the kits screen as a main view, with its required capability, its shortcut and its
 * sidebar entry.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { KitsIcon } from '@window/widgets';
import type { MainView } from '../frame/mainView';
import { KitsView } from './KitsView';

export const kits: MainView = {
  key: 'kits',
  needs: 'skillsManagement',
  Screen: KitsView,
  shortcut: ShortcutAction.OpenKits,
  sidebar: { label: 'kits', icon: <KitsIcon className="size-4" />, order: 20 },
};
