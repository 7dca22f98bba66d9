/*
 * Pins how stored notification settings of any age or shape are completed, and how a waiting tool
 * call is sorted into question or approval.
 */
import { expect, test } from 'vitest';
import { classifyWaitingNotificationKind, normalizeNotificationSettings } from './notificationSettings';

// The fourth row shows a valid mode beating the old switch. In the fifth, 'Always' has the wrong
// case and 'false' is a text, so both fall back to the defaults.
test.each([
  [null, 'unfocused', true],
  [{ taskCompletionNotificationsEnabled: false }, 'off', true],
  [{ taskCompletionNotificationsEnabled: true }, 'unfocused', true],
  [{ taskCompletionNotificationMode: 'always', taskCompletionNotificationsEnabled: false }, 'always', true],
  [{ taskCompletionNotificationMode: 'Always', permissionNotificationsEnabled: 'false' }, 'unfocused', true],
  [{ permissionNotificationsEnabled: false, other: 1 }, 'unfocused', false],
])('%j reads as mode %s, approvals %s', (stored, mode, permission) => {
  expect(normalizeNotificationSettings(stored)).toEqual({
    taskCompletionNotificationMode: mode,
    permissionNotificationsEnabled: permission,
    questionNotificationsEnabled: true,
    taskCompletionNotificationsEnabled: mode !== 'off',
  });
});

test('tells questions from approvals by the exact tool name', () => {
  expect(['AskUserQuestion', 'askuserquestion'].map(classifyWaitingNotificationKind)).toEqual([
    'question',
    'permission',
  ]);
});
