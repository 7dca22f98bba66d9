/*
 * Words what surrounds the tasks: a failed start, the greeting, a lost link, the outcome of
 * restoring a backup, and the privacy dialog.
 */
import type { Texts } from './form';

/**
 * `privacyDialogDesc` is one sentence frame with a slot for the link, because the link stands at
 * the end in Chinese but opens the last sentence in English. `privacyDialogLinkText` fills it,
 * giving "The privacy policy says which usage data we collect", hence its lower case. The restore
 * texts also tell what a backup leaves out, so they have to change along with its contents.
 */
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

  dataRestored: ['数据已恢复', 'Your data is back'],
  dataRestoredExceptions: [
    '任务、智能体、技能和设置都与备份时一样。备份不包含任务的工作文件夹，其中的文件没有改变。',
    'Tasks, agents, skills and settings are as they were when the backup was made. The folders that tasks work in are in no backup, so their files have not changed.',
  ],
  dataRestoredKeys: [
    '如果备份来自另一台电脑，请重新输入模型服务商的密钥并重新登录。',
    'If the backup comes from another computer, enter the keys of your model providers again, and sign in again.',
  ],
  dataNotRestored: ['未能恢复备份', 'The backup could not be restored'],
  dataNotRestoredHint: ['你的数据与恢复之前一样，没有改变。', 'Your data is as it was before.'],
  dataRestoreUnderstood: ['知道了', 'OK'],

  privacyDialogTitle: ['隐私说明', 'Your privacy'],
  privacyDialogDesc: [
    '你的任务和文件保存在这台电脑上，只有你设置的模型服务商会收到完成任务所需的内容。我们收集哪些使用数据，请见{link}。',
    'Your tasks and files stay on this computer. Only the model provider that you set up receives what a task needs. The {link} says which usage data we collect.',
  ],
  privacyDialogLinkText: ['隐私政策', 'privacy policy'],
  privacyDialogReject: ['拒绝', 'Decline'],
  privacyDialogAccept: ['同意', 'Accept'],
} satisfies Texts;
