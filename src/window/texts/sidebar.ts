/*
 * Holds the wording of the task sidebar in two languages: the agents, their tasks, deleting one or
 * several tasks, the search by title and the short ages. An entry is a pair with the Chinese text
 * first and the English second, so the position in the pair decides the language. Names in braces
 * are slots for values that are known only at display time.
 */
import type { Texts } from './form';

/**
 * `satisfies` checks the form of the entries but keeps the exact key names in the type, which a
 * plain `: Texts` annotation could widen. A slot has to be spelled alike in both halves of a pair
 * and in the values given for it: with a count of 3, the minute entry reads "3 分钟" or "3m", and
 * the month entry "3 个月" or "3mo". The extra letter is all that tells those two apart in English.
 */
export const sidebarTexts = {
  sidebar: ['侧边栏', 'Sidebar'],
  sidebarCollapse: ['收起侧边栏', 'Hide sidebar'],
  sidebarExpand: ['展开侧边栏', 'Show sidebar'],
  sidebarWidth: ['侧边栏宽度', 'Sidebar width'],
  sidebarNoTasks: ['你的任务会显示在这里', 'Your tasks will appear here'],

  myAgents: ['我的智能体', 'My agents'],
  agentMenu: ['“{name}”的更多操作', 'More for {name}'],
  agentNewTask: ['用“{name}”新建任务', 'New task with {name}'],
  agentPin: ['置顶智能体', 'Pin agent'],
  agentUnpin: ['取消置顶智能体', 'Unpin agent'],
  agentSelectTasks: ['选择任务', 'Select tasks'],
  agentPinFailed: ['未能更改置顶', 'The agent could not be pinned or unpinned'],
  agentReorderFailed: ['未能保存新的顺序', 'The new order could not be saved'],

  taskMenu: ['“{title}”的更多操作', 'More for {title}'],
  taskOpenFailed: ['未能打开任务', 'The task could not be opened'],
  taskRename: ['重命名', 'Rename'],
  taskPin: ['置顶', 'Pin'],
  taskUnpin: ['取消置顶', 'Unpin'],
  taskDelete: ['删除', 'Delete'],
  taskDeleteTitle: ['删除任务？', 'Delete task?'],
  taskDeleteMessage: [
    '“{title}”的对话将被永久删除，文件夹里的文件会保留。',
    'The conversation of "{title}" will be gone for good. Files in its folder stay.',
  ],
  taskTitle: ['任务标题', 'Title of the task'],
  taskPinned: ['已置顶', 'Pinned'],
  taskRunning: ['进行中', 'Running'],
  taskWaits: ['等待你的答复', 'Waiting for your answer'],
  taskNews: ['已完成，未查看', 'Done, not seen yet'],
  taskFailed: ['失败，未查看', 'Failed, not seen yet'],

  taskListMore: ['显示更多', 'Show more'],
  taskListLess: ['收起', 'Show less'],
  taskListRetry: ['未能加载任务，点击重试', 'Tasks could not be loaded. Try again'],

  batchSelectAll: ['全选', 'Select all'],
  batchDelete: ['删除 {count} 项', 'Delete {count}'],
  batchDeleteTitle: ['删除 {count} 个任务？', 'Delete {count} tasks?'],
  batchDeleteMessage: [
    '这些对话将被永久删除，文件夹里的文件会保留。',
    'Their conversations will be gone for good. Files in their folders stay.',
  ],

  searchTasks: ['搜索任务', 'Search tasks'],
  searchTasksPlaceholder: ['按标题查找任务', 'Find a task by its title'],
  searchTasksResults: ['找到的任务', 'Tasks found'],
  searchTasksNone: ['没有标题匹配的任务', 'No task has such a title'],
  searchTasksFailed: ['未能搜索任务', 'The tasks could not be searched'],
  searchCurrentTask: ['当前', 'Open now'],

  shortcutAgentTaskSlotUnavailable: ['没有第 {slot} 个任务', 'There is no task {slot}'],

  myAgentSidebarMinuteShort: ['{count} 分钟', '{count}m'],
  myAgentSidebarHourShort: ['{count} 小时', '{count}h'],
  myAgentSidebarDayShort: ['{count} 天', '{count}d'],
  myAgentSidebarWeekShort: ['{count} 周', '{count}w'],
  myAgentSidebarMonthShort: ['{count} 个月', '{count}mo'],
  myAgentSidebarYearShort: ['{count} 年', '{count}y'],
} satisfies Texts;
