import type { ValueOf } from '../valueOf';

export const AsrLangType = { ZhChs: 'zh-CHS' } as const;
export type AsrLangType = ValueOf<typeof AsrLangType>;

export const AsrApiCode = {
  Unauthorized: 401,
  AuthTokenInvalid: 40100,
  ConfigInvalid: 41400,
  AudioInvalid: 41401,
  AudioTooLarge: 41402,
  AudioTooLong: 41403,
  DailyLimitExceeded: 41404,
  UpstreamAuthFailed: 41405,
  UpstreamRateLimited: 41406,
  RecognitionFailed: 41407,
  UpstreamError: 50201,
  UpstreamBalanceInsufficient: 50203,
  UpstreamInvalidParams: 50204,
} as const;
export type AsrApiCode = ValueOf<typeof AsrApiCode>;

export const AsrRealtimeEventType = {
  Started: 'started',
  Recognition: 'recognition',
  Closed: 'closed',
  Error: 'error',
} as const;
export type AsrRealtimeEventType = ValueOf<typeof AsrRealtimeEventType>;
