export type { ScheduledTasks } from './jobs/scheduledTasks';
export { startTurns } from './start';
