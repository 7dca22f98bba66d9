/**
 * What IM channels and the runtime write into a user's message for the model. The reader sees the words and the
 * pictures instead.
 */

/** A medium sent in a chat, with its address if it has one. */
export const CHANNEL_MEDIA_PLACEHOLDER = /\[(?:图片|语音消息|视频|文件|多媒体消息)\](?: (https?:\/\/\S+))?/g;

/** One line per downloaded attachment. */
export const CHANNEL_ATTACHMENT_BLOCK = /^\[附件信息\][^\n]*(?:\n-[^\n]*)*/gm;

/** `[media attached: <path> (<mime type>) | <path of the kept copy>]`; the copy may be missing. */
export const MEDIA_ATTACHED_PREFIX = '[media attached:';
export const MEDIA_ATTACHED = /\[media attached:\s*([^\]\n]*?)\s*\(([^()\]\n]+)\)(?:\s*\|\s*([^\]\n]*?))?\s*\]/g;

/** Tells the model how to send media of its own. */
export const MEDIA_INSTRUCTION = /^\[media instructions?:[^\]]*\]$/gim;

export const MEDIA_TAG = /<media:[a-z]+>/gi;

/** A line that holds nothing but the time at which the runtime took the message. */
export const SYSTEM_TIME_LINE = /^\[(?:[A-Z][a-z]{2} )?\d{4}-\d{2}-\d{2}[ T]\d{2}:\d{2}[^\]\n]*\][ \t]*$/gm;

export const INBOUND_IMAGE = /\[inbound image:\s*([^\]\n]+?)\s*\]/gi;
