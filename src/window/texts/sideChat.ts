import { selectedTextErrorTexts } from '@shared/cowork/attachments/selectedTextErrors';
import { coworkBtwTexts } from '@shared/cowork/btw/texts';
import type { Texts } from './form';

/** Questions beside the conversation, and the excerpts that go with messages. */
export const sideChatTexts = {
  ...selectedTextErrorTexts,
  ...coworkBtwTexts,
  coworkBtwUnavailable: ['目前无法提出旁问', 'Side questions are not available at the moment'],
  coworkBtwEmptyQuestion: ['请先输入问题', 'Write a question first'],
  coworkSideChat: ['旁问', 'Side chat'],
  coworkSideChatHint: [
    '随时提问，不会打断正在进行的任务，也不会写入对话。',
    'Ask something at any time. It neither interrupts the task nor becomes part of it.',
  ],
  coworkSideChatPlaceholder: ['问一个问题…', 'Ask a question…'],
  coworkSideChatPending: ['正在回答…', 'Answering…'],
  coworkSideChatStop: ['停止回答', 'Stop answering'],
  coworkSideChatStopped: ['已停止', 'Stopped'],
  coworkSelectedTextQuote: ['引用', 'Quote'],
  coworkSelectedTextAskAside: ['旁问', 'Ask aside'],
  coworkSelectedTextSnippetCount: ['{count} 段引用', 'Excerpts: {count}'],
  coworkSelectedTextRemove: ['移除引用', 'Remove'],
  coworkSelectedTextArtifactMarkdownSource: ['Markdown 文件', 'Markdown file'],
  coworkSelectedTextArtifactTextSource: ['文本文件', 'Text file'],
  coworkSelectedTextSourceUnavailable: [
    '引用的回答不在当前加载的内容中',
    'The answer that this comes from is not loaded',
  ],
} satisfies Texts;
