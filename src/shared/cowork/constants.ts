/** Session id of a question that the runtime asked without naming a session. Never equals a real one. */
export const SESSION_AGNOSTIC_PERMISSION_SESSION_ID = '__askuser__';

/** Tool name under which the agent's questions travel on the path of permission requests. */
export const ASK_USER_QUESTION_TOOL_NAME = 'AskUserQuestion';

export const COWORK_SESSION_PAGE_SIZE = 50;
export const COWORK_MESSAGE_PAGE_SIZE = 30;

/** Scratch directory inside a working directory. What the user is meant to keep never lies there. */
export const COWORK_TEMP_DIR_NAME = '.virari-dazi';

/** Inside the scratch directory; messages refer to files here, so they are kept longer. */
export const COWORK_TEMP_ATTACHMENTS_DIR_NAME = 'attachments';

export const COWORK_RAIL_PREVIEW_MAX_LENGTH = 50;
export const COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH = 180;

export const DEFAULT_CODING_OPTIMIZATION_ENABLED = true;
