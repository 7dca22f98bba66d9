import type { Texts } from './form';

/** The conversation of a task: answers, thoughts, tool calls, errors. */
export const conversationTexts = {
  reasoning: ['思考', 'Thinking'],
  coworkToolRunning: ['正在运行', 'Running'],
  coworkWorking: ['正在处理…', 'Working…'],
  coworkWaitingForUser: ['等待你的答复', 'Waiting for your answer'],
  coworkWaitingForHelper: ['等待 1 个帮手', 'Waiting for a helper'],
  coworkWaitingForHelpers: ['等待 {count} 个帮手', 'Waiting for {count} helpers'],
  coworkModelResponseWaitingLong: ['仍在等待模型回复…', 'Still waiting for the model…'],
  coworkContextMaintenanceRunning: ['正在整理上下文…', 'Tidying up the context…'],
  coworkToolResult: ['工具结果', 'Tool result'],
  coworkQuestionNotAnswered: ['未回答', 'Not answered'],
  coworkToolNoErrorDetail: ['工具失败，没有说明原因', 'The tool failed without a reason'],
  coworkToolResultLine: ['1 行', '1 line'],
  coworkToolResultLines: ['{count} 行', '{count} lines'],
  coworkToolResultLarge: ['{size} 输出', '{size} of output'],
  coworkToolResultPreview: ['仅显示开头，共 {size}', 'Only the beginning is shown, of {size}'],

  toolSessionsYield: ['等待帮手', 'Wait for helpers'],
  toolSessionsResume: ['继续帮手的工作', 'Go on with a helper'],
  toolSessionsRead: ['查看帮手', 'Look at helpers'],
  toolMemorySearch: ['搜索记忆', 'Search memory'],

  subagentPanelTitle: ['帮手', 'Helpers'],
  subagentPanelEmpty: [
    '任务较大时，智能体会把一部分交给帮手，你可以在这里看到它们的工作',
    'In large tasks the agent hands parts to helpers. You can watch them here.',
  ],
  subagentPanelRunning: ['进行中', 'At work'],
  subagentPanelCompleted: ['已完成', 'Done'],
  subagentPanelFailed: ['未完成', 'Not finished'],
  subagentWorking: ['工作中', 'Working'],
  subagentDone: ['已完成', 'Done'],
  subagentFailed: ['未完成', 'Not finished'],
  back: ['返回', 'Back'],

  coworkTodoItems: ['项', 'items'],
  coworkTodoCompleted: ['项已完成', 'done'],
  coworkTodoInProgress: ['项进行中', 'in progress'],
  coworkTodoPending: ['项待处理', 'to do'],
  coworkTodoUntitled: ['未命名事项', 'Untitled item'],

  coworkErrorModelLabel: ['模型', 'Model'],
  coworkErrorModelSourceCrubelAIPlan: ['内置模型', 'Built-in model'],
  coworkErrorModelSourceCustomModel: ['我的模型', 'My model'],
  coworkErrorTechnicalDetails: ['技术详情', 'Technical details'],

  coworkImageAttachmentOriginalMissing: [
    '原图已不存在，无法重新编辑',
    'A picture of this message is gone, so it cannot be edited again',
  ],
  coworkReEdit: ['重新编辑', 'Edit again'],
  coworkForkMessage: ['从这里创建分支', 'Fork from here'],
  coworkScrollToBottom: ['回到底部', 'Go to the end'],
  coworkNewContent: ['有新内容', 'New text below'],
  coworkStopped: ['已停止', 'Stopped'],
  coworkMessageGone: ['这条消息已被删除', 'This message has been deleted'],
  conversationRail: ['对话导航', 'Turns of the conversation'],
  conversationRailNext: ['下一轮', 'Next turn'],
  coworkTurnFinished: ['回答已完成', 'The answer is complete'],
  coworkTurnUnreadable: ['这部分内容无法正常显示', 'This part could not be drawn as usual'],

  coworkPlanTitle: ['计划', 'Plan'],
  coworkPlanConfirm: ['执行计划', 'Carry out'],
  coworkPlanAdjust: ['调整', 'Adjust'],
  coworkPlanConfirmExecutionPrompt: ['按计划执行', 'Implement the plan'],
} satisfies Texts;
