/*
 * Words the smaller controls around a task: the thinking level, coding mode, the working folder,
 * and what is said when a file cannot be opened or shown. General failures such as
 * `openFileFailed` stand beside texts for a known cause, a missing file or a lacking permission.
 */
import type { Texts } from './form';

/**
 * A level has a name of its own that fits into `{level}`: with High, the label reads "Thinking
 * level: High", in Chinese "思考强度：高". `coworkThinkingOff` is a whole label already and does not go
 * into that slot. For coding mode, the Enable and Disable texts name what a click will do, while
 * the EnabledHint and DisabledHint texts describe the present state, so swapping them would say
 * the opposite.
 */
export const controlTexts = {
  showSecret: ['显示', 'Show'],
  hideSecret: ['隐藏', 'Hide'],

  coworkThinkingMode: ['思考强度', 'Thinking level'],
  coworkThinkingModeWithLevel: ['思考强度：{level}', 'Thinking level: {level}'],
  coworkThinkingOff: ['思考：关闭', 'Thinking: off'],
  coworkThinkingLevelOn: ['开启', 'On'],
  coworkThinkingLevelOff: ['关闭', 'Off'],
  coworkThinkingLevelMinimal: ['最低', 'Minimal'],
  coworkThinkingLevelLow: ['低', 'Low'],
  coworkThinkingLevelMedium: ['中等', 'Medium'],
  coworkThinkingLevelHigh: ['高', 'High'],
  coworkThinkingLevelXHigh: ['很高', 'Very high'],
  coworkThinkingLevelAdaptive: ['自适应', 'Adaptive'],
  coworkThinkingLevelMax: ['最高', 'Maximum'],
  coworkThinkingUpdateFailed: ['未能更改思考强度', 'The thinking level could not be changed'],

  coworkCodingOptimization: ['编程模式', 'Coding mode'],
  coworkCodingOptimizationEnable: ['开启编程模式', 'Switch coding mode on'],
  coworkCodingOptimizationDisable: ['关闭编程模式', 'Switch coding mode off'],
  coworkCodingOptimizationEnabledHint: [
    '编程模式已开启：智能体会先了解项目，改动保持精简，并在完成前验证结果。',
    'Coding mode is on: the agent studies the project first, keeps changes small and checks them before it is done.',
  ],
  coworkCodingOptimizationDisabledHint: [
    '编程模式已关闭。处理代码任务时建议开启。',
    'Coding mode is off. Switch it on for work on code.',
  ],
  coworkCodingOptimizationUpdateFailed: ['未能更改编程模式', 'Coding mode could not be changed'],

  workingFolder: ['工作文件夹', 'Working folder'],
  folderSelectorAddFolder: ['选择文件夹', 'Choose a folder'],
  folderDriveRootNotAllowed: [
    '不能使用整个磁盘，请选择其中的一个文件夹',
    'A whole drive cannot be used. Choose a folder on it.',
  ],

  coworkAttachmentRemove: ['移除', 'Remove'],
  folderAttachmentType: ['文件夹', 'Folder'],

  openFileFailed: ['无法打开文件', 'The file could not be opened'],
  showInFolderFailed: ['无法在文件夹中显示', 'The file could not be shown in its folder'],
  localFileNotFound: [
    '文件不存在，可能已被移动或删除',
    'The file is no longer there. It may have been moved or deleted.',
  ],
  localFilePermissionDenied: ['没有权限访问此文件', 'You have no permission for this file'],
  artifactImageAlt: ['图片', 'Picture'],
} satisfies Texts;
