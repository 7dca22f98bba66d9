/*
 * Pins down how error texts and runtime metadata are turned into the keys of explanatory texts.
 * One table drives both the classifier and the check for the account's own quota, and many of its
 * entries fit several rules, so they guard the order of the rules. The metadata tests follow the
 * same path from the other end: first which fields survive, then what the surviving fields lead
 * to. A further test ties the keys used here and in the lookup tables to the table of texts.
 */
import { describe, expect, test } from 'vitest';
import { classifyErrorKey, isCrubelAIQuotaExhaustedError } from './classify';
import {
  COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON,
  COWORK_ERROR_KEY_BY_OPENCLAW_RUNTIME_FAILURE_KIND,
  CoworkErrorI18nKey,
} from './keys';
import {
  classifyOpenClawSafeRuntimeErrorMetadata,
  isCrubelAILoginExpiredMetadata,
  normalizeOpenClawSafeRuntimeErrorMetadata,
} from './runtimeMetadata';
import { coworkErrorTexts } from './texts';

/**
 * Null stands for an error that no rule explains. `code 40203` lies just outside the quota codes
 * 40200 to 40202. The prompt of 210000 tokens contains `invalid` and `tokens`, and would count as
 * a failed sign-in if the rule for tokens accepted the plural. `LLM request timed out` also fits
 * the network rule, and `RESOURCE_EXHAUSTED: quota exceeded` the billing rule, so moving those
 * rules up breaks these cases.
 */
const CASES: [string, string | null][] = [
  ['oauth token expired', 'coworkErrorOAuthInvalid'],
  ['403 Forbidden', 'coworkErrorModelAccessDenied'],
  ['Error 401: invalid x-api-key', 'coworkErrorAuthInvalid'],
  ['Incorrect API key provided', 'coworkErrorAuthInvalid'],
  ['code 40201', 'coworkErrorQuotaExhausted'],
  ['今日免费额度已用完', 'coworkErrorQuotaExhausted'],
  ['code 40203', null],
  ['RESOURCE_EXHAUSTED: quota exceeded', 'coworkErrorRateLimit'],
  ['insufficient balance', 'coworkErrorInsufficientBalance'],
  ['gateway closed (1009)', 'coworkErrorMessageTooLarge'],
  ['413 Payload Too Large', 'coworkErrorInputTooLong'],
  ['invalid_request_error: prompt is too long: 210000 tokens', 'coworkErrorInputTooLong'],
  ['The model x does not exist', 'coworkErrorModelNotFound'],
  ['model not found: crubelai-server/x', 'coworkErrorCrubelAILoginExpired'],
  ['OPENCLAW_ACTIVE_TRANSCRIPT_OVERSIZED: 70 MB', 'coworkErrorTranscriptOversized'],
  ['exited (gatewayFailureKind=heap_out_of_memory)', 'coworkErrorGatewayHeapOutOfMemory'],
  ['gateway request timeout for sessions.patch', 'coworkGatewaySessionSyncTimeout'],
  ['service restart', 'coworkErrorServiceRestart'],
  ['LLM request timed out', 'coworkErrorModelResponseTimeout'],
  ['request timed out', 'coworkErrorNetworkError'],
  ['fetch failed: ECONNREFUSED', 'coworkErrorNetworkError'],
  ['502 {"error":"Token proxy upstream error"}', 'coworkErrorNetworkError'],
  ['502 Bad Gateway', 'coworkErrorServerError'],
  ['503 Please retry. (auth_refresh_temporarily_unavailable)', 'coworkErrorServerError'],
  ['The connection to the main process was lost.', 'coworkErrorLinkLost'],
  ['database or disk is full', 'coworkErrorDiskFull'],
  ['database disk image is malformed', 'coworkErrorDatabaseDamaged'],
  ['attempt to write a readonly database', 'coworkErrorDiskReadOnly'],
  ['LLM request failed.', null],
];

describe('classifyErrorKey', () => {
  test.each(CASES)('%s', (error, key) => {
    expect(classifyErrorKey(error)).toBe(key);
    // Holds for this table because its quota errors are all worded like the account server's. An
    // entry with another provider's used-up quota would fail here and needs a test of its own,
    // like the next one.
    expect(isCrubelAIQuotaExhaustedError(error)).toBe(key === 'coworkErrorQuotaExhausted');
  });

  test('the used-up quota of another account', () => {
    // The text also contains 429. It gets the quota key only because the rule for usage limits
    // stands before the one for rate limits.
    const error = '429 The usage limit has been reached';
    expect(classifyErrorKey(error)).toBe('coworkErrorQuotaExhausted');
    expect(isCrubelAIQuotaExhaustedError(error)).toBe(false);
  });

  test('names only keys that have a text', () => {
    // The keys in `CASES` are plain strings, so the compiler does not notice a misspelt one. `key
    // ?? []` makes `flatMap` drop the nulls.
    const keys = [
      ...CASES.flatMap(([, key]) => key ?? []),
      ...Object.values(CoworkErrorI18nKey),
      ...Object.values(COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON),
      ...Object.values(COWORK_ERROR_KEY_BY_OPENCLAW_RUNTIME_FAILURE_KIND),
    ];
    // Comparing the leftovers with an empty list makes a failure print the keys that lack a text.
    expect(keys.filter(key => !(key in coworkErrorTexts))).toEqual([]);
  });
});

describe('metadata of a runtime error', () => {
  test('keeps the safe fields that hold text', () => {
    // One field of each kind: proper text, blank text, a number, and a field that is not on the
    // list. Only the first may survive.
    const record = { httpCode: '401', provider: ' ', model: 3, headers: { authorization: 'x' } };
    expect(normalizeOpenClawSafeRuntimeErrorMetadata(record)).toEqual({ httpCode: '401' });
    // A numeric status is dropped, not converted, and with nothing left the result is undefined
    // instead of an empty object.
    expect(normalizeOpenClawSafeRuntimeErrorMetadata({ httpCode: 401 })).toBeUndefined();
  });

  // The two answers are independent: a bare 401 from the account's provider means a lost sign-in
  // but yields no key. A 403 there outweighs the failover reason `auth`, and `auth_scope`
  // outweighs it for another provider. In the row with `odd`, the preview matches no rule, so the
  // next text decides.
  test.each([
    [{ provider: 'crubelai-server', httpCode: '401' }, true, null],
    [{ provider: 'crubelai-server', httpCode: '403', failoverReason: 'auth' }, false, 'coworkErrorModelAccessDenied'],
    [{ provider: 'crubelai-server', failoverReason: 'auth' }, true, 'coworkErrorAuthInvalid'],
    [{ provider: 'openai', httpCode: '401', failoverReason: 'auth' }, false, 'coworkErrorAuthInvalid'],
    [
      { provider: 'openai', providerRuntimeFailureKind: 'auth_scope', failoverReason: 'auth' },
      false,
      'coworkErrorModelAccessDenied',
    ],
    [{ rawErrorPreview: 'odd', error: 'too many requests' }, false, 'coworkErrorRateLimit'],
    [undefined, false, null],
  ])('%j: sign-in run out %s, %s', (metadata, loginExpired, key) => {
    expect(isCrubelAILoginExpiredMetadata(metadata)).toBe(loginExpired);
    expect(classifyOpenClawSafeRuntimeErrorMetadata(metadata)).toBe(key);
  });
});
