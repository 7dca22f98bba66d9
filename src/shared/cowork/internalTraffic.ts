/**
 * Besides the user's messages, the runtime sends some of its own to the model (heartbeats, the memory flush before a
 * compaction), and the model acknowledges them with fixed words. The functions here recognise both, so that neither is
 * shown.
 */
export const SILENT_REPLY_TOKEN = 'NO_REPLY';
const HEARTBEAT_ACK_TOKEN = 'HEARTBEAT_OK';

export const HEARTBEAT_PROMPT_MARKERS = [
  'read heartbeat.md if it exists',
  'when reading heartbeat.md',
  'reply heartbeat_ok',
  'do not infer or repeat old tasks from prior chats',
];
export const PRE_COMPACTION_MEMORY_FLUSH_MARKERS = [
  'pre-compaction memory flush',
  'store durable memories only in memory/',
  'reply with no_reply',
];

export const TRAILING_SILENT_REPLY_PARTIAL_TOKENS = ['NO_REPLY', 'NO_REPL', 'NO_REP', 'NO_RE', 'NO_R', 'NO_', 'NO'];

/** Models often wrap the requested words in emphasis, quotes or punctuation. */
const WRAPPER = '[\\s`*_~"\'“”‘’()[\\]{}<>.,!?;:\\-，。！？；：]{0,8}';
const wrapped = (token: string) => new RegExp(`^${WRAPPER}${token}${WRAPPER}$`, 'i');
const HEARTBEAT_ACK = wrapped(HEARTBEAT_ACK_TOKEN);
const SILENT_REPLY = wrapped(SILENT_REPLY_TOKEN);

const COMPACTION_NOTICE = /^[\s`*_~"'()[\]{}<>.,!?;:=+-]*compaction[\s`*_~"'()[\]{}<>.,!?;:=+-]*$/i;

export const isHeartbeatAckText = (text: string) => HEARTBEAT_ACK.test(text.trim());

export const isSilentReplyText = (text: string) => SILENT_REPLY.test(text.trim());

/** Whether a text that is still streaming could become a silent reply. */
export function isSilentReplyPrefixText(text: string): boolean {
  const start = text.trimStart();
  return start !== SILENT_REPLY_TOKEN && TRAILING_SILENT_REPLY_PARTIAL_TOKENS.includes(start);
}

/** Removes a last line that contains only the silent-reply token, and trailing white space. */
export function stripTrailingSilentReplyToken(text: string): string {
  return beforeSilentReplyLine(text) ?? text.trimEnd();
}

/** The same while the text is streaming: also removes an incomplete token. */
export function stripTrailingSilentReplyTail(text: string): string {
  const whole = beforeSilentReplyLine(text);
  if (whole !== undefined) return whole;
  const lastBreak = text.lastIndexOf('\n');
  if (lastBreak < 0) return text;
  const lastLine = text
    .slice(lastBreak + 1)
    .trim()
    .toUpperCase();
  return TRAILING_SILENT_REPLY_PARTIAL_TOKENS.includes(lastLine) ? text.slice(0, lastBreak).trimEnd() : text;
}

export const isHeartbeatPromptText = (text: string) => holdsAll(text, HEARTBEAT_PROMPT_MARKERS);

export const isPreCompactionMemoryFlushPromptText = (text: string) =>
  holdsAll(text, PRE_COMPACTION_MEMORY_FLUSH_MARKERS);

/** Whether a message of this role is the runtime's internal traffic. */
export function shouldSuppressHeartbeatText(role: string, text: string): boolean {
  if (role === 'user') return isHeartbeatPromptText(text) || isPreCompactionMemoryFlushPromptText(text);
  if (role === 'assistant' || role === 'system') return isHeartbeatAckText(text) || isSilentReplyText(text);
  return false;
}

/** Whether this is the runtime's notice that it has compacted the history here. */
export const isInternalCompactionSystemText = (text: string) => COMPACTION_NOTICE.test(text);

function beforeSilentReplyLine(text: string): string | undefined {
  const end = text.trimEnd();
  const tokenAt = end.length - SILENT_REPLY_TOKEN.length;
  if (tokenAt < 0 || end.slice(tokenAt).toUpperCase() !== SILENT_REPLY_TOKEN) return undefined;
  const before = end.slice(0, tokenAt);
  const kept = before.trimEnd();
  return before.includes('\n', kept.length) ? kept : undefined;
}

function holdsAll(text: string, markers: string[]): boolean {
  const lower = text.toLowerCase();
  return markers.every(marker => lower.includes(marker));
}
