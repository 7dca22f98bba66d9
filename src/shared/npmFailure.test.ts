/*
 * Checks that the telling line is picked from npm's output, with either `npm error` or `npm ERR!`
 * in front. Lines with a code, errno or syscall and a bare 404 are passed over, and unmarked text
 * comes back trimmed.
 */
import { expect, test } from 'vitest';
import { describeNpmFailure } from './npmFailure';

test.each([
  [
    `npm warn deprecated x
npm error code E404
npm error 404 Not Found - GET https://a.example/none - Not found
npm error 404
npm error A complete log of this run can be found in: /home/me/.npm/_logs/debug.log`,
    'Not Found - GET https://a.example/none - Not found',
  ],
  [
    `npm ERR! code ENOTFOUND
npm ERR! syscall getaddrinfo
npm ERR! errno ENOTFOUND
npm ERR! network request to https://a.example/x failed, reason: getaddrinfo ENOTFOUND a.example`,
    'request to https://a.example/x failed, reason: getaddrinfo ENOTFOUND a.example',
  ],
  ['  something else\n', 'something else'],
])('of %j the line that counts is kept', (errors, said) => expect(describeNpmFailure(errors)).toBe(said));
