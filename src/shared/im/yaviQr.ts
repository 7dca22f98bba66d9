import { isRecord, recordOf } from '../json';
import { YAVI_QR_BASE_URL } from '../serviceAddresses';
import type { ValueOf } from '../valueOf';

export const YaviQrLoginStatus = { Pending: 'pending', Success: 'success', Failed: 'failed' } as const;
export type YaviQrLoginStatus = ValueOf<typeof YaviQrLoginStatus>;

export const YaviQrLoginErrorCode = {
  RequestFailed: 'request_failed',
  /** The answer counts as a success but lacks part of the credentials. */
  InvalidPayload: 'invalid_payload',
  InvalidUserAgent: 'invalid_user_agent',
  Timeout: 'timeout',
} as const;
export type YaviQrLoginErrorCode = ValueOf<typeof YaviQrLoginErrorCode>;

export const DEFAULT_YAVI_QR_BASE_URL = YAVI_QR_BASE_URL;
/** Seconds. */
export const DEFAULT_YAVI_QR_EXPIRES_IN = 180;
/** Milliseconds. */
export const DEFAULT_YAVI_QR_POLL_INTERVAL = 3000;

export interface YaviBotCredentials {
  appKey: string;
  account: string;
  token: string;
}

/** The text to encode in the QR code. */
export function buildQrPayload(uuid: string, template = ''): string {
  const trimmed = template.trim();
  return trimmed.includes('{uuid}') ? trimmed.replaceAll('{uuid}', () => uuid) : trimmed + uuid;
}

/** Whether the user has yet to scan the code. */
export function isPendingBindResult(answer: unknown): boolean {
  if (!isRecord(answer)) return false;
  return (answer.code === 200 && answer.data === 'not found') || (answer.code === 404 && answer.msg === 'not found');
}

/** Returns the bot's credentials. Throws an error code or the service's message. */
export function normalizeBindResult(answer: unknown): YaviBotCredentials {
  const { code, msg, data } = recordOf(answer);
  // The service reports this refusal with a success code.
  if (data === 'invalid user-agent' || msg === 'invalid user-agent') {
    throw new Error(YaviQrLoginErrorCode.InvalidUserAgent);
  }
  if (code !== 200) throw new Error(typeof msg === 'string' ? msg : YaviQrLoginErrorCode.RequestFailed);
  const { appkey, accid, token } = recordOf(data);
  if (!appkey || !accid || !token) throw new Error(YaviQrLoginErrorCode.InvalidPayload);
  return { appKey: String(appkey).trim(), account: String(accid).trim(), token: String(token).trim() };
}
