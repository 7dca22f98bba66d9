/**
 * Texts by which both programs find a section again inside an ordinary user message. The newest block from the
 * first marker up to the second survives every compaction word for word.
 */
export const SYSTEM_INSTRUCTIONS_MARKER = '[Kelvra Vorlo Code system instructions]';
export const LOCAL_TIME_CONTEXT_MARKER = '## Local Time Context';
export const CURRENT_USER_REQUEST_MARKER = '[Current user request]';

/** Opens a message that asks aside: one answer over the session as it stands, nothing written. */
export const SIDE_QUESTION_PREFIX = '/btw';
