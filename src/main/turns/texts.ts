/*
 * Holds the texts that turns show to the user or send to the agent, and builds the lookup `t` from
 * them and the shared tables.
 */
import { translator } from '@main/ground/i18n';
import { coworkBtwTexts } from '@shared/cowork/btw/texts';
import { coworkErrorTexts } from '@shared/cowork/errors/texts';

/**
 * Each pair is Chinese first, then English, and `{path}` must stand in both.
 */
export const turnTexts = {
  taskTimedOut: [
    '任务运行时间过长，已经停止。发送“继续”可以接着做。',
    'The task took too long and was stopped. Send "continue" to go on with it.',
  ],
  taskThinkingOnly: [
    '智能体结束了工作，但没有写下回答。可以请它总结一下结果。',
    'The agent ended its work without writing an answer. You can ask it to sum up the result.',
  ],
  coworkSessionFolderMissing: [
    '任务文件夹已不存在：{path}。请恢复该文件夹，或在其他文件夹中新建任务。',
    'The folder of this task is gone: {path}. Bring it back, or start a new task in another folder.',
  ],
  execApprovalApproved: [
    '用户已批准该命令。请继续完成任务。',
    'The user has approved the command. Go on with the task.',
  ],
  execApprovalDenied: [
    '用户拒绝了该命令。请不要执行它，换一种方式继续，或说明需要什么。',
    'The user has refused the command. Do not run it: go on in another way, or say what you need.',
  ],
} as const;

/**
 * If two tables share a key, the later one wins, so `turnTexts` overrides the shared texts.
 */
export const t = translator({ ...coworkErrorTexts, ...coworkBtwTexts, ...turnTexts });
