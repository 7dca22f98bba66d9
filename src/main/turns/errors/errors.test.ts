/*
 * Covers the text shown for a failed run, the splitting and completing of model names, and the log
 * line for a message's shape. Most cases are tables of input and expected result, and plain
 * functions stand in for the quota and model lookups, so no turn or gateway is needed.
 */
import { coworkErrorTexts } from '@shared/cowork/errors/texts';
import { describe, expect, test } from 'vitest';
import { buildOpenClawRuntimeErrorDetail, splitModelRef } from './errorDetail';
import { resolveOpenClawRuntimeErrorMessage } from './errorMessage';
import { summarizeGatewayMessageShape } from './messageShape';

/**
 * This sentence says nothing about the cause, so its rows depend on the metadata first and on the
 * refused quota second.
 */
const GENERIC = 'LLM request failed.';
/**
 * With this provider, code 401 means an expired login, while 403 keeps its ordinary meaning.
 */
const account = { provider: 'crubelai-server' };

describe('what the user reads', () => {
  test.each([
    ['invalid api key', { ...account, httpCode: '401' }, false, 'coworkErrorCrubelAILoginExpired'],
    ['invalid api key', { ...account, httpCode: '403' }, false, 'coworkErrorAuthInvalid'],
    ['Unexpected end of JSON input', undefined, false, 'coworkErrorModelStreamEmptySseData'],
    ['Unexpected end of JSON input', { failoverReason: 'network' }, false, 'coworkErrorModelStreamEmptySseData'],
    [GENERIC, { ...account, httpCode: '401' }, false, 'coworkErrorCrubelAILoginExpired'],
    [GENERIC, { ...account, httpCode: '403' }, true, 'coworkErrorModelAccessDenied'],
    [GENERIC, undefined, true, 'coworkErrorQuotaExhausted'],
    [GENERIC, undefined, false, undefined],
    ['The provider sneezed', { failoverReason: 'bad_request' }, true, undefined],
    ['400 The input token count exceeds it', { failoverReason: 'context_overflow' }, false, 'coworkErrorInputTooLong'],
    ['429 You have no quota left', { failoverReason: 'billing' }, false, 'coworkErrorInsufficientBalance'],
    ['429 Slower, please', { failoverReason: 'rate_limit' }, false, 'coworkErrorRateLimit'],
  ] as const)('%s, %j, quota refused: %s gives %s', (error, metadata, quota, key) => {
    // A row with a key passes if the message is among the texts of that key; a row without one
    // expects the raw error back.
    const message = resolveOpenClawRuntimeErrorMessage(error, metadata, () => quota);
    expect(key ? coworkErrorTexts[key] : [error]).toContain(message);
  });

  test('lets one refused quota explain one run', () => {
    // Plays the reset after reading: the first run gets true and is explained by the quota, the
    // second gets false and keeps its generic message.
    const answers = [true, false];
    const consume = () => answers.shift()!;
    const messages = [GENERIC, GENERIC].map(error => resolveOpenClawRuntimeErrorMessage(error, undefined, consume));
    expect(messages[0]).not.toBe(GENERIC);
    expect(messages[1]).toBe(GENERIC);
  });
});

test.each([
  [' openai/gpt/x ', { provider: 'openai', model: 'gpt/x' }],
  ['/gpt', { model: '/gpt' }],
  ['openai/', { provider: 'openai' }],
  [' ', {}],
])('%j is %j', (reference, parts) => {
  expect(splitModelRef(reference)).toEqual(parts);
});

test("completes the detail with the turn's model and its source", () => {
  const resolveModelSource = () => ({ source: 'custom-provider', providerDisplayName: 'Mine' });
  const options = { fallbackModelRef: 'custom_0/m', resolveModelSource };
  // The error's own model wins over 'm' once its blanks are trimmed, while the provider it lacks
  // comes from 'custom_0/m'.
  expect(buildOpenClawRuntimeErrorDetail('raw', 'shown', { model: ' other ' }, options)).toEqual({
    provider: 'custom_0',
    model: 'other',
    modelSource: 'custom-provider',
    providerDisplayName: 'Mine',
    rawErrorMessage: 'raw',
  });
  // With equal texts and no metadata there is nothing worth storing.
  expect(buildOpenClawRuntimeErrorDetail('same', 'same')).toBeUndefined();
});

// Of each 'secret' only the length 6 may show. In the mixed array, the block without a type is
// listed as object and the bare 7 as number.
test.each([
  [null, 'non-record:object'],
  ['x', 'non-record:string'],
  [{ role: 'user', content: 'secret' }, 'role=user contentType=string contentLen=6'],
  [
    { role: 'assistant', content: [{ type: 'text', text: 'secret' }, { type: 'toolCall' }, {}, 7] },
    'role=assistant contentType=array blocks=4 blockTypes=[text textLen=6, toolCall, object, number] toolCalls=1',
  ],
  [{ content: { a: 1 } }, 'role=? contentType=object fields=1'],
  [{ text: 'secret' }, 'role=? textLen=6'],
  [{ a: 1, b: 2 }, 'role=? fields=2'],
])('%j is logged as %s', (message, line) => {
  expect(summarizeGatewayMessageShape(message)).toBe(line);
});
