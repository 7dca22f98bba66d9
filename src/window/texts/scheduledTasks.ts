import type { Texts } from './form';

/** What the agent does at set times. */
export const scheduledTaskTexts = {
  scheduledTasksWeekdaySun: ['周日', 'Sunday'],
  scheduledTasksWeekdayMon: ['周一', 'Monday'],
  scheduledTasksWeekdayTue: ['周二', 'Tuesday'],
  scheduledTasksWeekdayWed: ['周三', 'Wednesday'],
  scheduledTasksWeekdayThu: ['周四', 'Thursday'],
  scheduledTasksWeekdayFri: ['周五', 'Friday'],
  scheduledTasksWeekdaySat: ['周六', 'Saturday'],

  scheduledTasksCronEveryMinute: ['每分钟', 'Every minute'],
  scheduledTasksCronEveryNMinutes: ['每 {n} 分钟', 'Every {n} minutes'],
  scheduledTasksCronEveryHour: ['每小时', 'Every hour'],
  scheduledTasksCronEveryNHours: ['每 {n} 小时', 'Every {n} hours'],
  scheduledTasksCronEveryHourAtMinute: ['每小时的第 {min} 分', 'Every hour at :{min}'],
  scheduledTasksCronAtTime: ['{schedule} {time}', '{schedule} at {time}'],
  scheduledTasksCronAtMonthDay: ['{schedule} {day} 日 {time}', '{schedule} on day {day} at {time}'],
  scheduledTasksCronEveryDay: ['每天', 'Every day'],
  scheduledTasksCronWeekdays: ['工作日', 'Weekdays'],
  scheduledTasksCronWeekends: ['周末', 'Weekends'],
  // The name of a day follows.
  scheduledTasksCronEveryWeek: ['每', 'Every '],
  scheduledTasksCronEveryMonth: ['每月', 'Every month'],
  scheduledTasksScheduleEvery: ['每', 'Every'],
  scheduledTasksFormScheduleModeAt: ['一次', 'Once'],
  scheduledTasksFormIntervalMinutes: ['分钟', 'min'],
  scheduledTasksFormIntervalHours: ['小时', 'h'],
  scheduledTasksFormIntervalDays: ['天', 'd'],

  scheduledTasksConvKindDirect: ['私聊', 'Direct'],
  scheduledTasksConvKindGroup: ['群聊', 'Group'],
  scheduledTasksConvKindChannel: ['频道', 'Channel'],
  scheduledTasksFormInstanceFallback: ['机器人', 'Bot'],
  scheduledTasksFormDeliveryModeNone: ['不通知', 'No notification'],
  scheduledTasksFormDeliveryModeAnnounce: ['发送结果', 'Send the result'],
  scheduledTasksFormDeliveryModeWebhook: ['发送到网址', 'Send to a web address'],

  scheduledTasksTemplateTechBriefingTitle: ['科技早报', 'Tech briefing'],
  scheduledTasksTemplateTechBriefingDesc: [
    '挑出今天最值得看的科技新闻',
    "Picks the day's tech news that is worth reading",
  ],
  scheduledTasksTemplateTechBriefingSchedule: ['工作日 08:30', 'Weekdays at 08:30'],
  scheduledTasksTemplateTechBriefingPrompt: [
    '打开 https://news.ycombinator.com 和 https://github.com/trending，挑出今天最值得关注的五条科技消息。每条用两句话说明发生了什么、为什么重要，并附上链接。直接在回答里给出早报，不要创建文件。如果其中一个网页打不开，就只用另一个；两个都打不开时，用一句话说明原因。',
    'Open https://news.ycombinator.com and https://github.com/trending and pick the five most important pieces of tech news of today. For each, say in two sentences what happened and why it matters, with a link. Write the briefing as your answer and create no files. If one of the pages cannot be opened, use the other. If neither can, say why in one sentence.',
  ],
  scheduledTasksTemplateWorkdayWrapTitle: ['每日收尾', 'Workday wrap-up'],
  scheduledTasksTemplateWorkdayWrapDesc: [
    '总结今天改动过的文件，列出明天要接着做的事',
    'Sums up what changed in your files today, and what is left for tomorrow',
  ],
  scheduledTasksTemplateWorkdayWrapSchedule: ['工作日 18:00', 'Weekdays at 18:00'],
  scheduledTasksTemplateWorkdayWrapPrompt: [
    '查看工作目录里今天改动过的文件；如果这里是 Git 仓库，也看今天的提交。总结今天完成了什么，列出还没做完、明天可以接着做的事。把总结存到工作目录的 worklog 文件夹，文件名用今天的日期（例如 2026-03-17.md），并在回答里给出同样的内容。如果今天没有任何改动，只用一句话说明，不要创建文件。',
    "Look at the files in the working directory that changed today, and at today's commits if it is a Git repository. Sum up what was done, and list what is unfinished and could be continued tomorrow. Save the summary in the folder worklog of the working directory, named after today's date (such as 2026-03-17.md), and give the same text as your answer. If nothing changed today, just say so in one sentence and create no file.",
  ],
  scheduledTasksTemplateMeetingPrepTitle: ['会议准备', 'Meeting preparation'],
  scheduledTasksTemplateMeetingPrepDesc: [
    '从会议文件里整理今天的议题和待确认的问题',
    "Gathers topics and open questions for today's meetings from your files",
  ],
  scheduledTasksTemplateMeetingPrepSchedule: ['工作日 08:45', 'Weekdays at 08:45'],
  scheduledTasksTemplateMeetingPrepPrompt: [
    '在工作目录里查找与今天的会议有关的文件，例如日程（.ics）、议程和以前的会议记录。为今天的每个会议列出时间、议题、上次留下的事项和需要确认的问题。直接在回答里给出，不要改动文件。如果没有找到今天的会议，用一句话说明，并告诉我可以把哪些文件放进这个目录。',
    "Look in the working directory for files about today's meetings, such as calendars (.ics), agendas and notes of earlier meetings. For each meeting today, list its time, the topics, what was left open last time and the questions to settle. Give this as your answer and change no files. If you find no meeting for today, say so in one sentence and tell me which files I could put into this directory.",
  ],
  scheduledTasksTemplateWeeklyReportTitle: ['周报', 'Weekly report'],
  scheduledTasksTemplateWeeklyReportDesc: [
    '根据本周的文件和提交写一份周报',
    "Writes a report from this week's files and commits",
  ],
  scheduledTasksTemplateWeeklyReportSchedule: ['每周五 17:30', 'Every Friday at 17:30'],
  scheduledTasksTemplateWeeklyReportPrompt: [
    '根据工作目录里最近七天改动过的文件写一份周报；如果这里是 Git 仓库，也参考这七天的提交；如果有 worklog 文件夹，也参考其中的记录。周报分三部分：本周完成、遇到的问题、下周计划，总共不超过一页。存到工作目录的 reports 文件夹，文件名用今天的日期（例如 2026-03-20.md），并在回答里给出三句话的摘要。如果最近七天没有任何改动，只用一句话说明，不要创建文件。',
    "Write a weekly report from the files in the working directory that changed in the last seven days, from the commits of these days if it is a Git repository, and from the notes in the folder worklog if there is one. It has three parts: done this week, problems, plans for next week, one page at most. Save it in the folder reports of the working directory, named after today's date (such as 2026-03-20.md), and answer with a summary of three sentences. If nothing changed in the last seven days, just say so in one sentence and create no file.",
  ],
  scheduledTasksTemplateProjectHealthTitle: ['项目体检', 'Project check-up'],
  scheduledTasksTemplateProjectHealthDesc: [
    '检查测试、未提交的改动和过期的依赖',
    'Checks tests, uncommitted changes and outdated packages',
  ],
  scheduledTasksTemplateProjectHealthSchedule: ['每天 10:00', 'Every day at 10:00'],
  scheduledTasksTemplateProjectHealthPrompt: [
    '检查工作目录里的软件项目：运行它自己的测试，看看有没有未提交或未推送的改动、过期的依赖和新增的 TODO。不要修改任何文件，也不要安装或更新依赖。在回答里先用一句话说明项目是否正常，再按重要程度列出需要处理的问题和建议的做法。如果目录里没有软件项目，用一句话说明即可。',
    'Check the software project in the working directory: run its own tests, and look for changes that were not committed or pushed, outdated packages and new TODOs. Change no files, and install or update nothing. Begin your answer with one sentence on whether the project is in order, then list what needs attention, most important first, with what you suggest. If there is no software project in the directory, just say so in one sentence.',
  ],
  scheduledTasksTemplateMonthlyAdminTitle: ['月度事务', 'Monthly paperwork'],
  scheduledTasksTemplateMonthlyAdminDesc: [
    '找出月底前要处理的账单、发票和合同',
    'Finds bills, invoices and contracts to deal with before the month ends',
  ],
  scheduledTasksTemplateMonthlyAdminSchedule: ['每月 25 日 10:00', 'Every month on day 25 at 10:00'],
  scheduledTasksTemplateMonthlyAdminPrompt: [
    '在工作目录里查找账单、发票、合同和订阅文件。在回答里用表格列出下个月月底前到期或需要付款、续约、取消的事项，包括日期、金额和文件名，按日期排序。不要改动文件，也不要付款或发送任何内容。如果没有找到这类文件，用一句话说明，并附上一份常见月底事务的简短清单。',
    'Look in the working directory for bills, invoices, contracts and subscriptions. Answer with a table of everything that is due or must be paid, renewed or cancelled before the end of next month, with date, amount and file name, sorted by date. Change no files, and pay or send nothing. If you find no such files, say so in one sentence and add a short checklist of what usually has to be done at the end of a month.',
  ],
} satisfies Texts;
