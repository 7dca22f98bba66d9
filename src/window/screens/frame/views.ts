import { isOffered } from '@window/services/capabilities';
import { kits } from '../kits';
import { mcp } from '../mcp';
import { scheduledTasks } from '../scheduledTasks';
import { skills } from '../skills';
import { cowork } from './cowork';
import type { MainView } from './mainView';

/** A new main view is a line here. */
export const MAIN_VIEWS: MainView[] = [cowork, scheduledTasks, kits, skills, mcp];

/** Leaves out what a browser may not do. */
export const listMainViews = () => MAIN_VIEWS.filter(({ needs }) => !needs || isOffered(needs));
