/*
 * Gathers the cowork texts of the main process in Chinese and English and makes the lookup
 * function `t` from them.
 */
import { translator } from '@main/ground/i18n';
import { selectedTextErrorTexts } from '@shared/cowork/attachments/selectedTextErrors';
import { coworkBtwTexts } from '@shared/cowork/btw/texts';

/**
 * Each pair has the Chinese text first. The shared sets are spread in last, so a key of theirs
 * would replace an equal one above.
 */
export const coworkTexts = {
  coworkNewSessionTitle: ['新任务', 'New task'],
  coworkErrorNoModel: [
    '还没有可用的模型。请在设置中添加服务商并选择模型。',
    'There is no model to work with yet. Add a provider and choose a model in the settings.',
  ],
  coworkEngineStarting: ['智能体引擎正在启动，请稍后再试。', 'The agent engine is starting. Try again in a moment.'],
  coworkEngineNotRunning: [
    '智能体引擎没有运行。请重新启动引擎后再试。',
    'The agent engine is not running. Restart it and try again.',
  ],
  coworkPromptRequired: ['请先输入内容。', 'Write something first.'],
  ...selectedTextErrorTexts,
  ...coworkBtwTexts,
} as const;

export type CoworkTextKey = keyof typeof coworkTexts;
export const t = translator(coworkTexts);
