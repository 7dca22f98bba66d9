import { TaskThread } from '@main/ground/taskThread';
import type { Tasks } from './tasks';

/** Works on the files of skills. */
export class SkillWorker extends TaskThread<Tasks> {}
