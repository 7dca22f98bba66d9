/*
 * Words the message box of a task: its placeholders, its buttons, and the notes on files and
 * waiting messages. The texts keep apart three ways to send during a run: wait until it is done,
 * add to it, or stop it and do this instead.
 */
import type { Texts } from './form';

/**
 * `add`, `edit` and `delete` have no prefix, yet they join the same merged table as all other
 * keys, so a later table that reuses one of them would replace its wording here too. `{limit}` and
 * `{name}` stand in both languages of their entries.
 */
export const composerTexts = {
  composerPlaceholderHome: ['描述你的任务…', 'Describe a task…'],
  composerPlaceholder: ['继续这个任务…', 'Ask for more, or for something else…'],
  composerPlaceholderRunning: ['写下接下来要做的事…', 'What should come next?'],
  composerPlaceholderSteer: ['为当前任务补充说明…', 'Tell the running task something…'],
  composerSend: ['发送', 'Send'],
  composerQueue: ['完成后发送', 'Send when it is done'],
  composerStop: ['停止', 'Stop'],
  composerSteerOpen: ['补充到当前任务', 'Add to this run'],
  composerSteerClose: ['不再补充到当前任务', 'Stop adding to this run'],
  composerSteerTextOnly: ['当前任务只能补充文字', 'Only text can be added to this run'],
  composerQueueFull: ['最多可以有 {limit} 条消息等待发送', 'No more than {limit} messages can wait'],
  composerDropFiles: ['松开即可添加文件', 'Drop to add the files'],
  composerFileNotAdded: ['无法添加文件“{name}”', 'The file "{name}" could not be added'],
  composerImageUnseen: [
    '当前模型看不了图片，图片将作为普通文件交给智能体。',
    'This model cannot see pictures: they are handed over as plain files.',
  ],

  add: ['添加', 'Add'],
  edit: ['编辑', 'Edit'],
  delete: ['删除', 'Delete'],
  coworkAddFile: ['添加文件', 'Add files'],
  coworkPlanMode: ['计划模式', 'Plan mode'],
  composerPlanModeOff: ['退出计划模式', 'Leave plan mode'],

  coworkSteer: ['立即发送', 'Send now'],
  coworkStopAndSend: ['停止并发送', 'Stop and send'],
  composerSteerTaken: ['已补充到当前任务', 'Added to this run'],
  coworkSteerQueued: ['等待中', 'Waiting'],
  coworkSteerNotSent: ['未发送', 'Not sent'],
  coworkSteerInterruptTooltip: ['停止正在进行的工作，改做这件事', 'Stops what is running and does this instead'],

  coworkModelSwitchFailed: ['未能切换模型', 'The model could not be changed'],
  coworkCurrentAgent: ['当前智能体', 'Agent'],
  coworkOpenFolder: ['打开工作文件夹', 'Open the working folder'],
  noFolderSelected: ['未选择文件夹', 'No folder chosen'],
} satisfies Texts;
