/*
 * Holds general labels in both languages; `labelled` also carries each language's own colon.
 */
import type { Texts } from './form';

export const commonTexts = {
  close: ['关闭', 'Close'],
  cancel: ['取消', 'Cancel'],
  done: ['完成', 'Done'],
  language: ['语言', 'Language'],
  theme: ['主题', 'Theme'],
  labelled: ['{label}：{value}', '{label}: {value}'],
} satisfies Texts;
