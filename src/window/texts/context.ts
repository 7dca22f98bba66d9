import type { Texts } from './form';

/** How full the model's memory of a task is. */
export const contextTexts = {
  coworkContextUsageUnknown: ['上下文用量未知', 'Context use is unknown'],
  coworkContextUsagePercent: ['已用 {percent}% 的上下文', '{percent}% of the context used'],
  coworkContextUsageTokens: ['{used} / {total} tokens', '{used} of {total} tokens'],
  coworkContextUsageCompactHint: ['点击可压缩上下文', 'Click to compact it'],
  coworkContextCompacting: ['正在压缩上下文…', 'Compacting the context…'],
  coworkContextCompactTitle: ['压缩上下文？', 'Compact the context?'],
  coworkContextCompactText: [
    '智能体会把较早的内容总结成摘要，腾出空间继续工作。你看到的对话保持不变。',
    'The agent sums up what was said earlier and gains room to go on. The conversation on screen stays as it is.',
  ],
  coworkContextCompact: ['压缩', 'Compact'],
  coworkContextCompactBlockedRunning: ['任务进行中，请稍后再压缩', 'Wait until the task has stopped, then compact it'],
} satisfies Texts;
