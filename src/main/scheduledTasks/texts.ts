/*
 * Holds the texts about scheduled tasks in two languages and the function that picks one. Keys
 * that start with cron are mostly chosen by the table in reasons.ts, which turns codes of the
 * runtime into keys.
 */
import { translator } from '@main/ground/i18n';

/**
 * Each pair has Chinese first and English second. Names in braces are filled from the values given
 * to t, so they must be the same in both languages: {detail} with 'ops' gives 'The agent of this
 * task was deleted or disabled: ops'. The keys also form the type TextKey, so renaming one here
 * without its uses does not compile.
 */
export const scheduledTaskTexts = {
  cronUnknownJob: ['这个任务已不存在。', 'This task no longer exists.'],
  cronUnreadable: ['无法读取定时任务：{detail}', 'The scheduled tasks cannot be read: {detail}'],
  cronBadId: ['任务编号无效。', 'The id of the task is not valid.'],
  cronNeedsReminder: ['主会话中只能运行提醒。', 'Only reminders can run in the main session.'],
  cronRunning: ['任务正在运行。', 'The task is already running.'],
  cronEmptyName: ['请填写任务名称。', 'Enter a name for the task.'],
  cronEmptyMessage: ['请填写任务内容。', 'Enter what the agent should do.'],
  cronBadMoment: ['日期或时间无效。', 'The date or time is not valid.'],
  cronPastMoment: ['这个时间已经过去，请选择将来的时间。', 'This time has passed. Choose one in the future.'],
  cronShortInterval: ['间隔至少为一秒。', 'The interval must be at least one second.'],
  cronBadExpression: ['Cron 表达式无效。', 'The cron expression is not valid.'],
  cronNeverDue: ['没有任何日期符合这个计划。', 'No date matches this plan.'],
  cronUnknownZone: ['时区不存在。', 'There is no such time zone.'],

  cronStopped: ['已由你停止', 'Stopped by you'],
  cronMissed: [
    '到点时程序没有运行，因此跳过。可以在设置中关闭“跳过错过的任务”来补做。',
    'The program was not running when this was due, so it was skipped. To catch up instead, turn off "Skip missed tasks" in the settings.',
  ],
  cronInterrupted: [
    '程序在运行途中退出，不清楚做完了多少，因此没有重新运行。',
    'The program ended during the run. It was not repeated, because it is not known what was already done.',
  ],
  cronTimeLimit: ['超过了允许的时长', 'This took longer than allowed'],
  cronBrokeOff: ['运行意外中断', 'The run broke off'],
  cronAgentGone: [
    '负责这个任务的智能体已被删除或停用：{detail}',
    'The agent of this task was deleted or disabled: {detail}',
  ],
  cronNoModel: ['还没有配置模型。请在设置中选择一个。', 'No model is configured. Choose one in the settings.'],
  cronDiskFull: ['磁盘已满。请腾出空间。', 'The disk is full. Make room.'],
  /** An explanation, and the runtime's own words. */
  cronExplained: ['{text}（{detail}）', '{text} ({detail})'],
  cronNoChannel: [
    '结果没有送达：没有连接这个通知渠道。',
    'The result was not delivered: this channel is not connected.',
  ],

  scheduledTaskMomentPassed: [
    '这个任务的时间已经过去，不会再运行。可以编辑它来设定新的时间。',
    'The time of this task has passed, so it will not run. Edit it to set a new time.',
  ],
} as const;

/**
 * The language is looked up at each call and not when this constant is built, so a switch by
 * setLanguage shows in the next text.
 */
export const t = translator(scheduledTaskTexts);
