/** Used when the runtime asks a question without naming a session. No session has this id. */
export const SESSION_AGNOSTIC_PERMISSION_SESSION_ID = '__askuser__';

/** The agent's questions reach the user as permission requests for this tool. */
export const ASK_USER_QUESTION_TOOL_NAME = 'AskUserQuestion';

export const COWORK_SESSION_PAGE_SIZE = 50;
export const COWORK_MESSAGE_PAGE_SIZE = 30;

/** Directory for temporary files inside the working directory. Results never go there. */
export const COWORK_TEMP_DIR_NAME = '.virari-dazi';

/** Part of the directory for temporary files. Messages refer to these files, so they are kept longer. */
export const COWORK_TEMP_ATTACHMENTS_DIR_NAME = 'attachments';

export const COWORK_RAIL_PREVIEW_MAX_LENGTH = 50;
export const COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH = 180;

export const DEFAULT_CODING_OPTIMIZATION_ENABLED = true;
