import { kits } from '../kits';
import { mcp } from '../mcp';
import { scheduledTasks } from '../scheduledTasks';
import { skills } from '../skills';
import { cowork } from './cowork';
import type { MainView } from './mainView';

/** A new main view is a line here. */
export const MAIN_VIEWS: MainView[] = [cowork, scheduledTasks, kits, skills, mcp];
