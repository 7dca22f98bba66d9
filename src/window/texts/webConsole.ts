/*
 * Holds the Chinese and English messages for using the program from a browser: pairing, a lost
 * connection, settings that belong to the desktop window, and uploads.
 */
import type { Texts } from './form';

/**
 * The limit of 200 MB is written out in both languages of both size messages, so it does not
 * follow a limit that is changed elsewhere. `{method}` is a slot.
 */
export const webConsoleTexts = {
  webPairingExpired: [
    'Web 控制台配对链接已失效，请从桌面端重新打开。',
    'This link to the web console no longer works. Open the console from the desktop window again.',
  ],
  webNotPaired: [
    'Web 控制台尚未配对，请从桌面端点击“打开 Web 控制台”。',
    'This browser is not paired yet. Open the web console in the settings of the desktop window.',
  ],
  webCallFailed: ['Web RPC {method} 执行失败', 'The request {method} failed'],
  webNotReached: ['无法连接主程序', 'The program cannot be reached'],
  webNeedsModel: [
    '请先在桌面窗口中设置模型，然后刷新此页面。',
    'Set up a model in the desktop window, then reload this page.',
  ],
  webNeedsDesktopWindow: ['请在桌面窗口中更改设置。', 'The settings are in the desktop window.'],
  webLinkLost: [
    '如果程序重新启动过，请从桌面端重新打开 Web 控制台。',
    'If the program was restarted, open the web console from its desktop window again.',
  ],
  webUploadTooLarge: ['上传内容超过 200 MB', 'The files are larger than 200 MB'],
  webFolderTooLarge: ['所选目录超过 200 MB', 'The folder is larger than 200 MB'],
  webUploadFailed: ['工作区上传失败', 'The upload failed'],
} satisfies Texts;
