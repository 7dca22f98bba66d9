import { ATTACHMENT_LABELS } from '@shared/cowork/attachments/lines';
import type { Texts } from './form';

/** What happens to a task besides its answers. */
export const coworkServiceTexts = {
  coworkSessionStillRunning: ['任务仍在进行中', 'The task is still running'],
  coworkErrorEngineNotReady: [
    '智能体引擎尚未就绪，请稍候再发送',
    'The agent engine is not ready yet. Send your message again in a moment.',
  ],
  coworkErrorSessionContinueFailed: ['未能发送消息：{error}', 'Your message could not be sent: {error}'],
  coworkContextCompactingSendBlocked: [
    '正在压缩上下文，请稍候再发送',
    'The context is being compacted. Send your message when it is done.',
  ],
  coworkContextManualCompacted: ['上下文已压缩', 'Context compacted'],
  coworkContextManualCompactNoop: ['上下文还很短，无需压缩', 'The context is still short: nothing to compact'],
  coworkContextCompactionRunning: ['正在压缩上下文', 'Compacting the context'],
  coworkContextCompactionRetrying: ['上下文已压缩，正在重试', 'Context compacted, trying again'],
  coworkContextCompactionFailed: ['未能压缩上下文', 'The context could not be compacted'],
  coworkContextCompactionCompleted: ['上下文已压缩', 'Context compacted'],

  coworkSteerUnavailable: ['目前无法向进行中的任务补充内容', 'Nothing can be added to the running task at the moment'],
  coworkSteerRejected: ['未能送达', 'Not delivered'],

  inputFileLabel: ATTACHMENT_LABELS.file,
  inputFolderLabel: ATTACHMENT_LABELS.folder,
  coworkImageAttachmentTooLarge: [
    '图片“{name}”过大，最大为 {limit}',
    'The image "{name}" is too large: the limit is {limit}',
  ],
  coworkImageAttachmentPreviewFailed: ['无法读取图片“{name}”', 'The image "{name}" could not be read'],

  coworkForkCreated: ['已创建分支任务', 'A fork of the task was made'],
  coworkForkFailed: ['未能创建分支', 'The task could not be forked'],

  defaultAgentDisplayName: ['默认智能体', 'Default agent'],
  subagentUnnamed: ['帮手', 'Helper'],

  openClawRepairApiUnavailable: [
    '只能在桌面应用中修复智能体引擎',
    'The agent engine can only be repaired in the desktop window',
  ],
  openClawRepairFailed: ['未能修复智能体引擎', 'The agent engine could not be repaired'],
} as const satisfies Texts;
