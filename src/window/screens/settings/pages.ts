import { about } from './about';
import { appearance } from './appearance';
import { browser } from './browser';
import { codingPlan } from './codingPlan';
import { dreaming } from './dreaming';
import { email } from './email';
import { engine } from './engine';
import { general } from './general';
import { memory } from './memory';
import { models } from './models';
import type { SettingsPage } from './page';
import { plugins } from './plugins';
import { shortcuts } from './shortcuts';

/** A new page is a line here. */
export const SETTINGS_PAGES: SettingsPage[] = [
  general,
  appearance,
  engine,
  browser,
  models,
  codingPlan,
  email,
  memory,
  dreaming,
  plugins,
  shortcuts,
  about,
];
