/*
 * Holds the Chinese and English wording of the welcome screen, which offers signing in or setting
 * up a model.
 */
import type { Texts } from './form';

export const welcomeTexts = {
  welcomeTitle: ['欢迎使用 Kelvra Vorlo Code', 'Welcome to Kelvra Vorlo Code'],
  welcomeSubtitle: [
    '把任务交给智能体，在你自己的文件夹里完成工作',
    'Give an agent a task and let it work in your own folder',
  ],
  welcomePromo: ['登录即可使用内置模型', 'Sign in to use the built-in models'],
  welcomeLogin: ['登录', 'Sign in'],
  welcomeCustomModel: ['设置模型', 'Set up a model'],
} satisfies Texts;
