import type { Texts } from './form';

/** Conversations as files. */
export const takingAlongTexts = {
  coworkShare: ['导出', 'Export'],
  coworkShareMarkdown: ['Markdown 文本', 'Markdown'],
  coworkShareJson: ['JSON 数据', 'JSON'],
  coworkShareImage: ['图片', 'Picture'],
  coworkShareDiagnostics: ['诊断数据', 'Diagnostics'],
  coworkExportCreatedAt: ['创建时间', 'Created'],
  coworkSelectedTextExportHeading: ['引用片段', 'Quoted excerpts'],
  coworkExportTextSuccess: ['对话已保存', 'The conversation was saved'],
  coworkExportTextFailed: ['未能保存对话：{error}', 'The conversation could not be saved: {error}'],
  coworkExportImageTaking: ['正在生成图片…', 'Taking the picture…'],
  coworkExportImageCut: [
    '图片已保存，对话太长，只包含最近的部分',
    'The picture was saved, with room for the latest part only',
  ],
  coworkExportImageSuccess: ['图片已保存', 'The picture was saved'],
  coworkExportImageFailed: ['未能保存图片：{error}', 'The picture could not be saved: {error}'],
  coworkExportDiagnosticsSuccess: ['诊断数据已保存', 'The diagnostics were saved'],
  taskShare: ['导出', 'Export'],
} satisfies Texts;
