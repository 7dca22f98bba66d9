import type { Texts } from './form';

export const composerTexts = {
  composerPlaceholderHome: ['描述一项任务…', 'Describe a task…'],
  composerPlaceholder: ['继续这个任务…', 'Reply, or ask for more…'],
  composerSend: ['发送', 'Send'],
  composerStop: ['停止', 'Stop'],
} satisfies Texts;
