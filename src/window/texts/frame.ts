import type { Texts } from './form';

export const frameTexts = {
  initializationError: [
    '程序未能启动。请重新启动；如果仍然失败，请检查设置。',
    'The program could not start. Restart it, and if that does not help, look at the settings.',
  ],
  restartApp: ['重新启动', 'Restart'],
  homeGreeting: ['今天想完成什么？', 'What needs doing today?'],
  coworkViewFailed: ['未能打开任务页面', 'The tasks could not be opened'],
  tryAgain: ['重试', 'Try again'],
  linkLost: ['与主程序的连接中断，正在重新连接…', 'The link to the program was lost. Connecting again…'],

  privacyDialogTitle: ['隐私说明', 'Your privacy'],
  privacyDialogDesc: [
    '你的任务和文件保存在这台电脑上，只有你设置的模型服务商会收到完成任务所需的内容。我们收集哪些使用数据，请见{link}。',
    'Your tasks and files stay on this computer. Only the model provider that you set up receives what a task needs. The {link} says which usage data we collect.',
  ],
  privacyDialogLinkText: ['隐私政策', 'privacy policy'],
  privacyDialogReject: ['拒绝', 'Decline'],
  privacyDialogAccept: ['同意', 'Accept'],
} satisfies Texts;
