import type { Texts } from './form';

/** Formatted texts, code and its viewer. */
export const textTexts = {
  markdownLargePreviewNotice: ['内容较长，先显示开头', 'This text is long, here is its beginning'],
  expand: ['展开', 'Expand'],
  collapse: ['收起', 'Collapse'],
  showInFolder: ['在文件夹中显示', 'Show in folder'],
  copyToClipboard: ['复制', 'Copy'],

  codeBlockFullscreen: ['全屏查看', 'View full screen'],
  codeBlockFullscreenExit: ['退出全屏', 'Leave full screen'],
  codeBlockSearch: ['查找', 'Find'],
  codeBlockSearchClose: ['关闭查找', 'Close find'],
  codeBlockWordWrap: ['自动换行', 'Wrap lines'],
  codeBlockWordWrapOff: ['取消自动换行', 'Do not wrap lines'],
  codeSearchFind: ['查找', 'Find'],
  codeSearchPrev: ['上一个', 'Previous match'],
  codeSearchNext: ['下一个', 'Next match'],
  codeSearchMatchCase: ['区分大小写', 'Match case'],
  codeSearchRegexp: ['正则表达式', 'Regular expression'],
  codeSearchClose: ['关闭', 'Close'],
  codeSearchNoMatch: ['无匹配', 'No match'],
} satisfies Texts;
