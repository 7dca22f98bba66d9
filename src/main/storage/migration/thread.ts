/*
 * Hands the migration tasks to `answerTasks` as soon as this module is loaded.
 */
import { answerTasks } from '@main/ground/answerTasks';
import { tasks } from './tasks';

answerTasks(tasks);
