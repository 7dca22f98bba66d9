/*
 * Holds the texts of tray and notifications in Chinese and English and makes the `t` that looks
 * them up by key.
 */
import { translator } from '@main/ground/i18n';

/**
 * Chinese comes first in each pair and English second. Names in braces are filled from the values
 * given to `t`: `trayCompletedTaskTooltip` with a count of 3 becomes "Completed tasks: 3".
 * Renaming a placeholder means changing its callers too.
 */
export const desktopTexts = {
  taskCompletionNotificationTitle: ['任务已完成', 'Task completed'],
  taskCompletionNotificationBody: ['点击查看结果', 'Click to see the result'],
  permissionNotificationTitle: ['需要你的许可', 'Your approval is needed'],
  permissionNotificationBody: ['智能体想要使用 {toolName}', 'The agent wants to use {toolName}'],
  permissionNotificationBodyGeneric: ['智能体在等待你的许可', 'The agent is waiting for your permission'],
  questionNotificationTitle: ['智能体有问题要问你', 'The agent has a question'],
  questionNotificationBody: ['点击回答后任务会继续', 'Click to answer, then the task goes on'],
  trayShowWindow: ['打开 Kelvra Vorlo Code', 'Open Kelvra Vorlo Code'],
  trayNewTask: ['新建任务', 'New task'],
  trayViewCompletedTask: ['查看已完成的任务', 'View completed task'],
  traySettings: ['设置', 'Settings'],
  trayOpenWebConsole: ['打开 Web 控制台', 'Open web console'],
  trayQuit: ['退出', 'Quit'],
  trayCompletedTaskTooltip: ['已完成的任务：{count}', 'Completed tasks: {count}'],
  taskCompletionOverlayDescription: ['有已完成的任务', 'There are completed tasks'],
} as const;

export const t = translator(desktopTexts);
