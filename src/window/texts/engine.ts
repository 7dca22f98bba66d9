/*
 * Words the state of the agent engine, the advice when it fails, its repair, and how long old
 * tasks can be continued. Six states are worded twice, as a sentence for a notice and as a short
 * badge, so a new state needs both. The advice depends on the failure: a restart and then the
 * quick repair if the engine does not start, a new installation if program files are missing.
 */
import type { Texts } from './form';

/**
 * Two texts refuse a repair for different reasons, a running task or settings still being applied,
 * and each says what to wait for. Success has two texts as well, since only one may say that a
 * copy of the old settings was kept. The `sessionKeepAlive` choices carry their length in days in
 * the key: `365d` reads "Within a year". They are limits on idle time, as the hint explains, not
 * on the age of a task.
 */
export const engineTexts = {
  coworkOpenClawNotInstalledNotice: ['智能体引擎尚未安装', 'The agent engine is not installed'],
  coworkOpenClawInstalling: ['正在安装智能体引擎', 'Installing the agent engine'],
  coworkOpenClawReadyNotice: ['智能体引擎已就绪', 'The agent engine is ready'],
  coworkOpenClawStarting: ['正在启动智能体引擎', 'Starting the agent engine'],
  coworkOpenClawError: ['智能体引擎未能启动', 'The agent engine could not start'],
  coworkOpenClawRunning: ['智能体引擎运行中', 'The agent engine is running'],

  engineStartingSlowHint: ['比平时久一些，请稍候', 'Taking longer than usual'],
  openClawFailureAdvice: [
    '你的任务都还在。请重新启动引擎；如果仍然失败，请试试快速修复。',
    'Your tasks are safe. Restart the engine; if that does not help, try the quick repair.',
  ],
  openClawMissingAdvice: [
    '程序文件不完整，请重新安装本程序。你的任务都还在。',
    'A part of this program is missing. Install the program again; your tasks are safe.',
  ],
  openClawFailureDetails: ['详细信息', 'Details'],
  openClawRestart: ['重新启动引擎', 'Restart engine'],
  openClawQuickRepair: ['快速修复', 'Quick repair'],
  openClawRepairBusyError: [
    '有任务正在进行，请在其结束后再修复',
    'A task is running. Repair the engine when it is done.',
  ],
  openClawRepairConfigApplyPendingError: [
    '正在应用设置，请稍后再修复',
    'Settings are being applied. Try the repair again in a moment.',
  ],

  coworkAgentEngine: ['智能体引擎', 'Agent engine'],
  openClawVersion: ['版本 {version}', 'Version {version}'],
  openClawStatusBadgeNotInstalled: ['未安装', 'Not installed'],
  openClawStatusBadgeInstalling: ['安装中', 'Installing'],
  openClawStatusBadgeReady: ['已就绪', 'Ready'],
  openClawStatusBadgeStarting: ['启动中', 'Starting'],
  openClawStatusBadgeRunning: ['运行中', 'Running'],
  openClawStatusBadgeError: ['出错', 'Failed'],
  openClawRepair: ['修复引擎', 'Repair the engine'],
  openClawRepairHint: [
    '任务一直无法开始时使用：重新写入引擎的配置并重新启动',
    'For when tasks no longer start: writes its settings anew and restarts it',
  ],
  openClawRepairStart: ['修复', 'Repair'],
  openClawRepairing: ['正在修复…', 'Repairing…'],
  openClawRepairSuccess: [
    '引擎已修复，原来的配置已备份',
    'The engine is repaired. A copy of its old settings was kept.',
  ],
  openClawRepairSuccessNoBackup: ['引擎已修复', 'The engine is repaired.'],
  sessionKeepAlive: ['继续旧任务', 'Continue old tasks'],
  sessionKeepAliveHint: [
    '闲置超过这段时间的任务，智能体会从头开始，不再记得之前的对话',
    'After this time without a message, the agent begins afresh and no longer knows the conversation',
  ],
  sessionKeepAlive1d: ['1 天内', 'Within a day'],
  sessionKeepAlive7d: ['7 天内', 'Within 7 days'],
  sessionKeepAlive30d: ['30 天内', 'Within 30 days'],
  sessionKeepAlive365d: ['1 年内', 'Within a year'],
} satisfies Texts;
