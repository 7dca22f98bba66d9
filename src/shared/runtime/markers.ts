/**
 * Both programs find the sections of a prompt by these texts. When the conversation is compacted, the latest block
 * between the first two markers is kept unchanged.
 */
export const SYSTEM_INSTRUCTIONS_MARKER = '[Kelvra Vorlo Code system instructions]';
export const LOCAL_TIME_CONTEXT_MARKER = '## Local Time Context';
export const CURRENT_USER_REQUEST_MARKER = '[Current user request]';

/** Starts a side question: it is answered from the session as it is, and nothing is stored. */
export const SIDE_QUESTION_PREFIX = '/btw';
