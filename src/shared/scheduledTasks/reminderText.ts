/** A fired reminder reaches a conversation in one of several formats, recognised here. */
export const SCHEDULED_REMINDER_PREFIX = 'A scheduled reminder has been triggered. The reminder content is:';
export const SCHEDULED_REMINDER_INTERNAL_INSTRUCTION =
  'Handle this reminder internally. Do not relay it to the user unless explicitly requested.';
export const SCHEDULED_REMINDER_RELAY_INSTRUCTION =
  'Please relay this reminder to the user in a helpful and friendly way.';
export const CURRENT_TIME_PREFIX = 'Current time:';

const ALARM_CLOCK_TEXT = /^⏰(?:\s|$)/;
const LEGACY_SYSTEM_LINE = /^System:\s*(?:\[([^\]]+)\]\s*)?(⏰.+)$/;

export interface ParsedScheduledReminder {
  reminderText: string;
  /** As stated in the prompt. */
  currentTime?: string;
}

/** Recognises the prompt that the runtime builds for a reminder. */
export function parseScheduledReminderPrompt(text: string): ParsedScheduledReminder | null {
  const prompt = text.trim();
  if (!prompt.startsWith(SCHEDULED_REMINDER_PREFIX)) return null;
  const body = prompt.slice(SCHEDULED_REMINDER_PREFIX.length).trim();
  const timeAt = body.lastIndexOf(CURRENT_TIME_PREFIX);
  const reminderText = withoutInstruction(timeAt < 0 ? body : body.slice(0, timeAt).trim());
  const currentTime = timeAt < 0 ? '' : body.slice(timeAt + CURRENT_TIME_PREFIX.length).trim();
  return reminderText ? { reminderText, ...(currentTime && { currentTime }) } : null;
}

/**
 * Recognises the system line from earlier versions. A prompt can follow it, which then describes the reminder better.
 */
export function parseLegacyScheduledReminderSystemMessage(text: string): ParsedScheduledReminder | null {
  const [firstLine = '', ...others] = text.trim().split('\n');
  const [, time, reminder] = LEGACY_SYSTEM_LINE.exec(firstLine.trim()) ?? [];
  if (!reminder) return null;
  const currentTime = time?.trim();
  return (
    parseScheduledReminderPrompt(others.join('\n')) ?? {
      reminderText: reminder.trim(),
      ...(currentTime && { currentTime }),
    }
  );
}

export const isSimpleScheduledReminderText = (text: string) => ALARM_CLOCK_TEXT.test(text.trim());

/** Recognises reminders that were created in an IM conversation. */
export function parseSimpleScheduledReminderText(text: string): ParsedScheduledReminder | null {
  return isSimpleScheduledReminderText(text) ? { reminderText: text.trim() } : null;
}

export function getScheduledReminderDisplayText(text: string): string | null {
  const reminder =
    parseScheduledReminderPrompt(text) ??
    parseLegacyScheduledReminderSystemMessage(text) ??
    parseSimpleScheduledReminderText(text);
  return reminder?.reminderText ?? null;
}

function withoutInstruction(text: string): string {
  const instruction = [SCHEDULED_REMINDER_INTERNAL_INSTRUCTION, SCHEDULED_REMINDER_RELAY_INSTRUCTION].find(sentence =>
    text.endsWith(sentence),
  );
  return instruction ? text.slice(0, -instruction.length).trim() : text;
}
