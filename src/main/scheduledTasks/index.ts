export { buildScheduledTaskEnginePrompt } from './enginePrompt';
export { startScheduledTasks } from './start';
