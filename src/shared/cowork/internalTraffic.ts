/**
 * The agent runtime talks to its model in the user's name (heartbeats, the memory flush before a compaction) and the
 * model acknowledges with fixed words. None of that is conversation; by these texts it is told apart.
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

/** Models put emphasis, quotes or a full stop around the words they were told to answer with. */
const WRAPPER = '[\\s`*_~"\'“”‘’()[\\]{}<>.,!?;:\\-，。！？；：]{0,8}';
const wrapped = (token: string) => new RegExp(`^${WRAPPER}${token}${WRAPPER}$`, 'i');
const HEARTBEAT_ACK = wrapped(HEARTBEAT_ACK_TOKEN);
const SILENT_REPLY = wrapped(SILENT_REPLY_TOKEN);

const COMPACTION_NOTICE = /^[\s`*_~"'()[\]{}<>.,!?;:=+-]*compaction[\s`*_~"'()[\]{}<>.,!?;:=+-]*$/i;

export const isHeartbeatAckText = (text: string) => HEARTBEAT_ACK.test(text.trim());

export const isSilentReplyText = (text: string) => SILENT_REPLY.test(text.trim());

/** The beginning of a silent reply that still streams. */
export function isSilentReplyPrefixText(text: string): boolean {
  const start = text.trimStart();
  return start !== SILENT_REPLY_TOKEN && TRAILING_SILENT_REPLY_PARTIAL_TOKENS.includes(start);
}

/** Without a last line that holds only the silent-reply token, and without white space at the end. */
export function stripTrailingSilentReplyToken(text: string): string {
  return beforeSilentReplyLine(text) ?? text.trimEnd();
}

/** The same for text that streams: its last line may be the token's beginning. */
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

/** The one-word notice that the runtime leaves in its history where a compaction was. */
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
