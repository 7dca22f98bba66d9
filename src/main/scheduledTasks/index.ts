export { startScheduledTasks } from './start';
