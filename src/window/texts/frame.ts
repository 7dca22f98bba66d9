import type { Texts } from './form';

export const frameTexts = {
  initializationError: [
    '程序未能启动。请重新启动；如果仍然失败，请检查设置。',
    'The program could not start. Restart it, and if that does not help, look at the settings.',
  ],
  restartApp: ['重新启动', 'Restart'],
  homeGreeting: ['今天想完成什么？', 'What would you like to get done?'],
  coworkViewFailed: ['任务页面未能打开', 'The tasks could not be opened'],
  tryAgain: ['重试', 'Try again'],
} satisfies Texts;
