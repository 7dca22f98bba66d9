/*
 * Checks the texts and form plans made from schedules, deliveries and run answers. Most cases are
 * tables of an input and its expected result, and the schedule labels are checked in English and
 * Chinese within one case. The language is shared state of the i18n service, so it is set before
 * and after each test. Moments are built from local date parts, which keeps the expected texts the
 * same in whatever time zone the tests run.
 */
import type { ScheduledTaskChannelOption, ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { i18nService } from '@window/services/i18n';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { conversationOptionMatchesValue, formatDeliveryLabel } from './deliveryLabel';
import { scheduleToPlanInfo } from './planInfo';
import { formatRunSummary } from './runSummary';
import { formatElapsedDuration, formatNextRunRelative, formatScheduleLabel } from './scheduleLabel';

/**
 * Without `persist: false` the switch would ask the service to keep the language beyond the test.
 */
const use = (language: 'zh' | 'en') => i18nService.setLanguage(language, { persist: false });
const cron = (expr: string, tz?: string): ScheduledTaskSchedule => ({ kind: 'cron', expr, tz });
const every = (everyMs: number): ScheduledTaskSchedule => ({ kind: 'every', everyMs });

// Needed before each case, because the schedule cases end in Chinese while their first expectation
// is English.
beforeEach(() => use('en'));
afterEach(() => use('zh'));

// Each row holds a schedule, its English text and its Chinese text. A regular expression stands
// where only part of the text matters or where the kind of space before PM may differ. The rows
// also fix the edge cases: an interval of 0 shows a dash, 20 seconds shows as 1 minute, and an
// unreadable expression is shown as written.
test.each([
  [cron('*/1 * * * *'), 'Every minute', '每分钟'],
  [cron('*/15 * * * *'), 'Every 15 minutes', '每 15 分钟'],
  [cron('30 */2 * * *'), 'Every 2 hours', '每 2 小时'],
  [cron('5 * * * *'), 'Every hour at :05', '每小时的第 05 分'],
  [cron('5 9 * * *', 'Asia/Tokyo'), 'Every day at 09:05 (Asia/Tokyo)', '每天 09:05 (Asia/Tokyo)'],
  [cron('0 9 * * 1,2,3,4,5'), 'Weekdays at 09:00', '工作日 09:00'],
  [cron('0 9 * * 6-0'), 'Weekends at 09:00', '周末 09:00'],
  [cron('0 9 * * 5,0,1'), 'Every Friday, Sunday, Monday at 09:00', '每周一、周五、周日 09:00'],
  [cron('0 9 * * 1-2,5'), 'Every Monday, Tuesday, Friday at 09:00', '每周一、周二、周五 09:00'],
  [cron('0 9 * * 0-6'), 'Sunday-Saturday at 09:00', '周日-周六 09:00'],
  [cron('0 9 15 * *'), 'Every month on day 15 at 09:00', '每月 15 日 09:00'],
  [cron('0 9 15 * 1', 'Asia/Tokyo'), /on day 15 .*Monday \(Asia\/Tokyo\)$/, /星期一.* \(Asia\/Tokyo\)$/],
  [cron('nonsense', 'Asia/Tokyo'), 'Cron · nonsense (Asia/Tokyo)', 'Cron · nonsense (Asia/Tokyo)'],
  [every(86_400_000), 'Every 1 d', '每 1 天'],
  [every(90_000), 'Every 2 min', '每 2 分钟'],
  [every(20_000), 'Every 1 min', '每 1 分钟'],
  [every(0), 'Every -', '每 -'],
  [{ kind: 'at', at: 'never' }, 'Once', '一次'],
  [
    { kind: 'at', at: new Date(2026, 2, 17, 21, 5).toISOString() },
    /^Once · 3\/17\/2026, 9:05\sPM$/,
    '一次 · 2026/3/17 21:05',
  ],
] as const)('the schedule %j is called %s', (schedule, english, chinese) => {
  // `toEqual` compares a plain string exactly, while a pattern has to be wrapped in a matcher to
  // be tried against the text.
  const matching = (text: string | RegExp) => (typeof text === 'string' ? text : expect.stringMatching(text));
  expect(formatScheduleLabel(schedule)).toEqual(matching(english));
  use('zh');
  expect(formatScheduleLabel(schedule)).toEqual(matching(chinese));
});

test('times until a run and durations', () => {
  // The clock is fixed at 1, so `count` is exactly the distance in minutes, and 0 means a run that
  // is due now.
  const minutes = (count: number) => formatNextRunRelative(count * 60_000 + 1, 1);
  // 59.67 minutes is still below an hour, so it rounds to "60 min" and not to "1 h". 90 minutes is
  // 1.5 hours and 36 hours is 1.5 days, and both halves round up to 2.
  expect([0, 0.5, 59.67, 90, 36 * 60].map(minutes)).toEqual([null, 'in < 1 min', 'in 60 min', 'in 2 h', 'in 2 d']);
  expect([999, 125_000, 3_725_000, -1, Number.NaN].map(formatElapsedDuration)).toEqual([
    '0s',
    '2m 5s',
    '1h 02m',
    '0s',
    '0s',
  ]);
});

// Several rows show what a plan leaves out: the weekday of '5 * * * 1' and the month of '0 8 * 12
// *' are not in the result. A list of weekdays comes back sorted and without duplicates, while the
// range '1-5' stays a cron plan with its expression.
test.each<[ScheduledTaskSchedule, object]>([
  [cron('5 * * * 1'), { planType: 'hourly', hour: 9, minute: 5 }],
  [cron('0 8 * 12 *'), { planType: 'daily', hour: 8 }],
  [cron('0 8 * * 5,1,5'), { planType: 'weekly', weekday: 1, weekdays: [1, 5] }],
  [cron('0 8 25 * *'), { planType: 'monthly', monthDay: 25 }],
  [cron('0 8 * * 1-5', 'Asia/Tokyo'), { planType: 'cron', hour: 9, cronExpr: '0 8 * * 1-5', cronTz: 'Asia/Tokyo' }],
  [cron('*/15 * * * *'), { planType: 'advanced' }],
  [cron('0 8 * *'), { planType: 'advanced' }],
  [every(5), { planType: 'advanced' }],
  [
    { kind: 'at', at: new Date(2030, 1, 3, 4, 5, 6).toISOString() },
    { planType: 'once', year: 2030, month: 2, second: 6 },
  ],
])('the form shows %j as %j', (schedule, plan) => {
  // Only the named fields are compared, so the defaults that depend on today's date do not matter.
  expect(scheduleToPlanInfo(schedule)).toMatchObject(plan);
});

test('a delivery is called by its bot and conversation', () => {
  // Two bots on one platform are needed, since the bot is left out of the label when there is just
  // one. The blank label of 'b' makes it fall back to its number.
  const bot = (accountId: string, label: string): ScheduledTaskChannelOption => ({ value: 'feishu', label, accountId });
  const channels = [bot('a', 'Ann'), bot('b', ' ')];
  // The id is in capitals and the target below in small letters, so the match has to ignore case
  // while the label keeps 'OC_1'.
  const conversations = [{ conversationId: 'b:group:OC_1', platform: 'feishu', coworkSessionId: '', lastActiveAt: 0 }];
  const label = (accountId: string, to?: string) =>
    formatDeliveryLabel({ mode: 'announce', channel: 'feishu', accountId, to }, channels, conversations);
  expect(label('a')).toBe('Feishu · Ann');
  expect(label('b', 'oc_1')).toBe('Feishu · Bot 2 · Group · OC_1');
  // An account that is not in the list leaves the bare platform name, and an unlisted target is
  // named from its own text.
  expect(label('gone', 'ann@x')).toBe('Feishu · ann');
  expect(formatDeliveryLabel({ mode: 'none' })).toBe('No notification');
  expect(formatDeliveryLabel({ mode: 'webhook', to: 'https://x' })).toBe('Send to a web address · https://x');
});

// The rows cover spaces and case around a value, the '|' that counts for one platform only, and an
// empty value, which chooses nothing.
test.each([
  ['feishu', 'a:direct:Ou_1', ' ou_1 ', true],
  ['feishu', 'a:direct:x|ou_1', 'ou_1', false],
  ['yavi', 'a:direct:x|ou_1', 'ou_1', true],
  ['feishu', 'a:direct:ou_1', '', false],
])('in %s the conversation %s is chosen by %j: %s', (channel, id, value, matches) => {
  expect(conversationOptionMatchesValue(channel, id, value)).toBe(matches);
});

test('the summary of a run names files without their addresses', () => {
  // The second link has its address in angle brackets because it contains a space and parentheses;
  // reading up to the first ')' would leave '.md>)' behind.
  const answer = '## Done\n**New** are [my_report.docx](file:///w/my_report.docx) and [a b.md](<file:///w/a (1).md>).';
  expect(formatRunSummary(answer)).toBe('Done\nNew are my_report.docx and a b.md.');
});
