import type { Texts } from './form';

/** What the previews of files say. */
export const previewTexts = {
  artifactSourceLoadFailed: ['无法读取文件', 'The file could not be read'],
  artifactSourceTruncated: ['文件较大，仅显示前 {size}', 'This file is large. Shown are its first {size}.'],
  artifactNoContent: ['没有内容', 'No content'],
  artifactPreviewKept: [
    '现在无法读取此文件，下面是之前的内容',
    'The file cannot be read at the moment. This is how it looked before.',
  ],
  artifactDocumentLoading: ['正在加载文档…', 'Loading document…'],
  artifactDocumentError: ['无法显示文档', 'The document cannot be shown'],
  artifactVideoLoading: ['正在加载视频…', 'Loading video…'],
  artifactVideoError: ['无法播放此视频', 'This video cannot be played here'],
  artifactTableView: ['表格', 'Table'],
  artifactTextView: ['文本', 'Text'],
  artifactDocumentEmpty: ['文件是空的', 'The file is empty.'],
  artifactDocumentEncrypted: [
    '文件有密码保护，或为旧版格式',
    'It is protected with a password, or of an older format.',
  ],
  artifactDocumentDamaged: ['文件已损坏，或者不是其名称所示的类型', 'The file is damaged, or not what its name says.'],
  artifactDocumentTooLarge: ['解压后太大，无法在此显示', 'Unpacked, it is too large to be shown here.'],
  artifactDocumentTooSlow: ['读取时间过长，已停止', 'Reading it took too long and was stopped.'],
  artifactDocumentPreviewTitle: ['文档预览', 'Document preview'],
  artifactPdfPage: ['页', 'page'],
  artifactPdfPageCount: ['页', 'pages'],
  artifactSingleSlide: ['1 张幻灯片', '1 slide'],
  artifactSlideCount: ['{count} 张幻灯片', '{count} slides'],
  artifactSlideLabel: ['第 {n} 张', 'Slide {n}'],
  artifactSlideNoText: ['没有文字', 'No text'],
  artifactRow: ['行', 'row'],
  artifactRowCount: ['行', 'rows'],
  artifactSheetCut: ['仅显示开头部分', 'only the first ones are shown'],
  artifactResizeColumn: ['调整列宽', 'Resize column'],
  artifactOpenWithApp: ['用默认程序打开', 'Open in its own program'],
  coworkSelectedTextAddToChat: ['添加到对话', 'Add to chat'],
} satisfies Texts;
