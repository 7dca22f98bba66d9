/*
 * Checks which links each import tab accepts and which text key it gives for a refusal.
 */
import { expect, test } from 'vitest';
import { findLinkMismatch } from './importLink';

/**
 * Any host will do, since the function takes the address as an argument.
 */
const CLAWHUB = 'https://hub.example.com';

// The notgithub.com row shows that a mere ending in "github.com" is not enough; the WWW row covers
// upper case and the optional prefix.
test.each([
  ['github', 'https://gist.github.com/a/b', undefined],
  ['github', 'https://ann.github.io/skills.zip', undefined],
  ['github', 'ann/skills', undefined],
  ['github', '@team/skills@1.2.0', undefined],
  ['github', `${CLAWHUB}/skills/ann/pdf`, 'importSourceMismatchGithub'],
  ['github', 'https://notgithub.com/a/b', 'importSourceMismatchGithub'],
  ['clawhub', 'https://WWW.hub.example.com/skills/ann/pdf', undefined],
  ['clawhub', 'https://github.com/a/b', 'importSourceMismatchClawhub'],
  ['clawhub', 'ann/pdf', 'importSourceMismatchClawhub'],
] as const)('the %s tab and %s: %s', (tab, link, mismatch) => {
  expect(findLinkMismatch(link, tab, CLAWHUB)).toBe(mismatch);
});
