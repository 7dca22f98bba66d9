export const COWORK_BTW_CONTEXT_MAX_CHARS = 16_000;
export const COWORK_BTW_EVENT_QUESTION_MAX_CHARS = 120_000;
export const COWORK_BTW_RESULT_MAX_CHARS = 120_000;

/** Session id, run id and agent id of a side question. */
export const COWORK_BTW_IDENTIFIER_MAX_CHARS = 512;

export const COWORK_BTW_THREAD_ENTRY_LIMIT = 50;
export const COWORK_BTW_THREAD_CONTENT_MAX_CHARS = 500_000;
export const COWORK_BTW_EPHEMERAL_THREAD_LIMIT = 12;
