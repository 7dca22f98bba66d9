/*
 * Words the settings: saving and discarding changes, the general switches with their hints, and
 * the look of the window. Unprefixed keys such as `save` and `general` count for the whole window
 * once the tables are merged.
 */
import type { Texts } from './form';

/**
 * Several hints make statements about behaviour, above all `usageAnalyticsHint`, which promises
 * that conversations, files and keys are not sent; they must stay true when that behaviour
 * changes. `codingOptimizationSettingHint` names the same three habits as
 * `coworkCodingOptimizationEnabledHint` in `controls.ts`, so the two belong together when
 * reworded. `{reason}` ends its sentence without a full stop, leaving the punctuation to the
 * inserted text.
 */
export const settingsTexts = {
  settings: ['设置', 'Settings'],
  general: ['通用', 'General'],
  appearance: ['外观', 'Appearance'],
  settingsCustomModel: ['模型', 'Models'],
  save: ['保存', 'Save'],
  saving: ['正在保存…', 'Saving…'],
  settingsDiscardTitle: ['放弃未保存的更改？', 'Discard unsaved changes?'],
  settingsDiscardMessage: ['关闭设置后，这些更改会丢失。', 'They are lost when the settings close.'],
  settingsDiscard: ['放弃', 'Discard'],
  settingsKeepEditing: ['继续编辑', 'Keep editing'],
  settingsSaveFailed: ['未能保存设置：{reason}', 'The settings could not be saved: {reason}'],
  agentSettingsRefused: ['智能体未能采用更改', 'The agents could not take the changes'],
  coworkModelSettingsRequired: [
    '执行任务需要一个模型：选择服务商，填入密钥，然后测试连接。',
    'Tasks need a model: choose a provider, enter your key and test the connection.',
  ],

  useSystemProxy: ['使用系统代理', 'Use the system proxy'],
  useSystemProxyHint: ['访问网络时遵循系统的代理设置', 'Reach the network the way your system is set up to'],
  usageAnalytics: ['帮助改进产品', 'Help improve the program'],
  usageAnalyticsHint: [
    '发送使用情况统计，不包含你的对话、文件和密钥',
    'Sends which functions you use, never your conversations, files or keys',
  ],
  databaseSnapshots: ['自动备份', 'Automatic backups'],
  databaseSnapshotsHint: [
    '定期在这台电脑上备份你的任务和设置',
    'Keeps regular copies of your tasks and settings on this computer',
  ],
  codingOptimizationSettingHint: [
    '处理代码任务时先了解项目，改动保持精简，并在完成前验证',
    'For work on code: study the project first, keep changes small, check before finishing',
  ],

  themeMode: ['明暗模式', 'Mode'],
  themeModeLight: ['浅色', 'Light'],
  themeModeDark: ['深色', 'Dark'],
  themeModeSystem: ['跟随系统', 'System'],
  uiFontSize: ['界面字号', 'Text size'],
  codeFontSize: ['代码字号', 'Code size'],
  smaller: ['缩小', 'Smaller'],
  larger: ['放大', 'Larger'],
  themeChangeFailed: ['未能更改主题', 'The theme could not be changed'],
} satisfies Texts;
