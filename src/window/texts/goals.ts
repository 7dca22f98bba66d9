import type { Texts } from './form';

/** What the agent pursues over several turns. */
export const goalTexts = {
  coworkGoal: ['目标', 'Goal'],
  coworkGoalClose: ['不设目标', 'Do not set a goal'],
  coworkGoalEdit: ['编辑目标', 'Edit the goal'],
  coworkGoalPause: ['暂停目标', 'Pause the goal'],
  coworkGoalResume: ['继续目标', 'Resume the goal'],
  coworkGoalClear: ['清除目标', 'Remove the goal'],
  coworkGoalStatusActive: ['进行中', 'In progress'],
  coworkGoalStatusInterrupted: ['已中断', 'Interrupted'],
  coworkGoalStatusPaused: ['已暂停', 'Paused'],
  coworkGoalStatusBlocked: ['需要你的帮助', 'Needs you'],
  coworkGoalStatusUsageLimited: ['额度已用完', 'Out of quota'],
  coworkGoalStatusBudgetLimited: ['预算已用完', 'Out of budget'],
  coworkGoalStatusComplete: ['已完成', 'Complete'],
  coworkGoalReached: ['目标已达成', 'Goal reached'],
  composerPlaceholderGoal: ['描述要达成的目标…', 'Describe what is to be reached…'],
  composerSetGoal: ['设定目标', 'Set the goal'],
} satisfies Texts;
