export { resolveOpenClawRuntimeErrorMessage } from './errors/errorMessage';
export type { ScheduledTasks } from './jobs/scheduledTasks';
export { startTurns } from './start';
