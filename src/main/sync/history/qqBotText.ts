/** The QQ plug-in puts it directly before the user's words. */
const QQBOT_KNOWN_SEPARATOR = '[QQBot user message]';
/** Older plug-ins begin their instructions with it. */
const QQBOT_PREAMBLE_MARKER = '[QQBot instructions]';

const ROUTING = /^\[QQBot\]\s*to=\S+\s*/;
/** A numbered instruction, a warning, a heading in brackets, or an item of a list. */
const INSTRUCTION = /^(?:\d+\.\s|\u26a0|\u3010|- )/;

/** Returns the user's own words from a message that the QQ plug-in has put its instructions around. */
export function stripQQBotSystemPrompt(message: string): string {
  const text = ROUTING.test(message) ? message.replace(ROUTING, '').trim() : message;
  const separatorAt = text.indexOf(QQBOT_KNOWN_SEPARATOR);
  if (separatorAt >= 0) return text.slice(separatorAt + QQBOT_KNOWN_SEPARATOR.length).trim() || text;
  const preambleAt = text.indexOf(QQBOT_PREAMBLE_MARKER);
  if (preambleAt < 0) return text;
  const parts = text.slice(preambleAt).split('\n\n');
  const own = parts.findLastIndex(part => part.trim() && !INSTRUCTION.test(part.trim()));
  return own < 0 ? text : parts.slice(own).join('\n\n').trim();
}
