/*
 * Checks that names resolve in any case, and that neither plain text nor the inherited object key
 * "constructor" gives a language.
 */
import { expect, test } from 'vitest';
import { resolveLanguage } from './codeLanguages';

test.each([
  ['Python', 'Python'],
  ['py', 'Python'],
  ['RS', 'Rust'],
  ['golang', 'Go'],
  ['patch', 'diff'],
  ['shell-session', 'Shell'],
  ['text', undefined],
  ['constructor', undefined],
])('%s is %s', (name, expected) => expect(resolveLanguage(name)?.name).toBe(expected));
