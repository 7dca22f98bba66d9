/*
 * Checks which texts count as reminders and what is shown of them.
 */
import { expect, test } from 'vitest';
import { getScheduledReminderDisplayText, parseScheduledReminderPrompt } from './reminderText';

/**
 * Written out instead of imported, so a changed text in the module fails here.
 */
const PREFIX = 'A scheduled reminder has been triggered. The reminder content is:';
const INTERNAL = 'Handle this reminder internally. Do not relay it to the user unless explicitly requested.';
const RELAY = 'Please relay this reminder to the user in a helpful and friendly way.';

// One instruction is cut from the end, so the relay sentence before it stays. The last time marker
// counts, and an empty reminder gives null.
test.each([
  [`${PREFIX} Tea. ${INTERNAL} Current time: 9:00`, { reminderText: 'Tea.', currentTime: '9:00' }],
  [`${PREFIX} Tea. ${RELAY} ${INTERNAL}`, { reminderText: `Tea. ${RELAY}` }],
  [`${PREFIX} Current time: now Current time: 9:00`, { reminderText: 'Current time: now', currentTime: '9:00' }],
  [`${PREFIX} ${RELAY} Current time: 9:00`, null],
  [`Note: ${PREFIX} Tea.`, null],
])('%j is the reminder %j', (text, reminder) => {
  expect(parseScheduledReminderPrompt(text)).toEqual(reminder);
});

// A bare alarm clock needs a space or the end after it, but a system line needs more text.
test.each([
  ['⏰ Tea', '⏰ Tea'],
  ['⏰', '⏰'],
  ['⏰Tea', null],
  ['System: [9:00] ⏰Tea\r\nmore', '⏰Tea'],
  [`System: ⏰ Tea\n${PREFIX} Coffee`, 'Coffee'],
  ['System: [] ⏰ Tea', null],
  ['System: ⏰', null],
  ['Tea?', null],
])('%j is shown as %j', (text, shown) => {
  expect(getScheduledReminderDisplayText(text)).toBe(shown);
});
