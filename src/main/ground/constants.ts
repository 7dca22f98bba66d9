export const APP_NAME = 'Kelvra Vorlo Code';
export const APP_ID = 'vudizizad';
export const APP_USER_MODEL_ID = `com.kelvra.${APP_ID}`;
export const APP_ATTENTION_BADGE_COLOR = '#FF3B30';
export const DB_FILENAME = 'crubelai.sqlite';
export const APP_PROTOCOL_SCHEMES = ['vudizizad', 'crubelai'];
/** Below the user's data: the files of the agent runtime. */
export const RUNTIME_STATE_DIR = 'openclaw/state';
