import { appearance } from './appearance';
import { general } from './general';
import { models } from './models';
import type { SettingsPage } from './page';

/** A new page is a line here. */
export const SETTINGS_PAGES: SettingsPage[] = [general, appearance, models];
