import type { Texts } from './form';

export const frameTexts = {
  initializationError: [
    '程序未能启动。请重新启动；如果仍然失败，请检查设置。',
    'The program could not start. Restart it, and if that does not help, look at the settings.',
  ],
  restartApp: ['重新启动', 'Restart'],
  homeGreeting: ['今天想完成什么？', 'What would you like to get done?'],
  coworkModelSettingsRequired: [
    '要开始使用，请先设置一个模型：选择服务商并填入密钥。',
    'To get started, set up a model: choose a provider and enter its key.',
  ],
  coworkViewFailed: ['任务页面未能打开', 'The tasks could not be opened'],
  tryAgain: ['重试', 'Try again'],
} satisfies Texts;
