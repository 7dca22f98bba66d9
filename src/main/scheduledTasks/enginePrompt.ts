/** The agent's instructions for reminders and repeated work. Part of every agent's standing instructions. */
export const buildScheduledTaskEnginePrompt = () =>
  `## Scheduled tasks
Reminders and repeated work go through the tool \`cron\`, never through \`sleep\`, \`crontab\` or a command left running. Promise only what the tool has confirmed.`;
