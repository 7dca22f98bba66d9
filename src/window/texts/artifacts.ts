import type { Texts } from './form';

/** The panel that shows what the agent made, and the cards below its answers. */
export const artifactTexts = {
  artifactPanel: ['文件面板', 'File panel'],
  artifactPanelOpen: ['显示文件面板', 'Show the file panel'],
  artifactPanelClose: ['关闭文件面板', 'Close the file panel'],
  artifactPanelExpand: ['展开面板', 'Enlarge the panel'],
  artifactPanelShrink: ['缩小面板', 'Shrink the panel'],
  artifactPanelResize: ['调整面板宽度', 'Width of the panel'],
  artifactCloseTab: ['关闭标签页', 'Close tab'],
  artifactAddTab: ['打开标签页', 'Open a tab'],

  artifactFiles: ['文件', 'Files'],
  artifactEmptyFiles: ['智能体还没有生成文件', 'The agent has not made any files yet.'],
  artifactSearchPlaceholder: ['搜索文件', 'Search files'],
  artifactSearchEmpty: ['没有匹配的文件', 'No file has such a name.'],
  artifactDocument: ['文档', 'Documents'],
  artifactMarkdown: ['Markdown', 'Markdown'],
  artifactHtml: ['网页', 'Web pages'],
  artifactLocalService: ['本地服务', 'Local services'],
  artifactImage: ['图片', 'Pictures'],
  artifactSvg: ['矢量图', 'Vector graphics'],
  artifactVideo: ['视频', 'Videos'],
  artifactMermaid: ['图表', 'Diagrams'],
  artifactCode: ['代码', 'Code'],
  artifactText: ['文本', 'Text'],

  artifactPreview: ['预览', 'Preview'],
  artifactSource: ['源代码', 'Source'],
  artifactZoomOut: ['缩小', 'Smaller'],
  artifactZoomIn: ['放大', 'Larger'],
  artifactZoomReset: ['恢复大小', 'Original size'],
  artifactCopy: ['复制内容', 'Copy the content'],
  artifactRefresh: ['重新读取', 'Read the file again'],
  messageCopied: ['已复制', 'Copied'],
  copyFailed: ['复制失败', 'Could not be copied'],
} satisfies Texts;
