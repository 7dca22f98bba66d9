/*
 * Describes CoworkView as a main view, with its key and the shortcut that opens it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { COWORK_VIEW } from '@window/state/frameSlice';
import type { MainView } from '../mainView';
import { CoworkView } from './CoworkView';

export const cowork: MainView = { key: COWORK_VIEW, Screen: CoworkView, shortcut: ShortcutAction.OpenCowork };
