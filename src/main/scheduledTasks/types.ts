/** What other domains need of the scheduled tasks. */
export interface ScheduledTasks {
  /** Returns the agent's instructions for reminders and scheduled tasks. Can be empty. */
  buildScheduledTaskEnginePrompt(): string;
}
