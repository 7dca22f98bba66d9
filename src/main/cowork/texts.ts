import { translator } from '@main/ground/i18n';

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
  coworkSelectedTextInvalid: ['引用的片段无效，请重新选择。', 'An excerpt is not valid. Select it again.'],
  coworkSelectedTextTooMany: ['最多只能引用 8 个片段。', 'At most 8 excerpts can be attached.'],
  coworkSelectedTextTooLong: [
    '引用的片段过长，每段最多 4,000 个字符。',
    'An excerpt is too long; each may have 4,000 characters.',
  ],
  coworkSelectedTextTotalTooLong: [
    '引用的片段合计过长，最多 12,000 个字符。',
    'The excerpts are too long together; they may have 12,000 characters.',
  ],
  coworkSelectedTextDuplicate: ['同一片段被引用了两次。', 'The same excerpt is attached twice.'],
  coworkBtwRequestRequired: ['请先输入旁问的内容。', 'Write your side question first.'],
  coworkBtwInvalidIdentifier: ['此旁问无效，请重新提问。', 'This side question is not valid. Ask it again.'],
  coworkBtwSingleLine: ['旁问只能写一行。', 'A side question has to fit on one line.'],
  coworkBtwSubmitFailed: ['旁问发送失败，请重试。', 'The side question could not be sent. Try again.'],
  coworkBtwStopFailed: ['无法停止旁问，请重试。', 'The side question could not be stopped. Try again.'],
} as const;

export type CoworkTextKey = keyof typeof coworkTexts;
export const t = translator(coworkTexts);
