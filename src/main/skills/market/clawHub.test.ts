/*
 * Checks both directions of the exchange with the registry: the address built from a query and the
 * skills read from an answer. The registry's own address comes from an environment variable that
 * is set before each test and restored afterwards. No request is sent; answers are JSON texts
 * written here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildClawHubMarketplaceUrl, parseClawHubMarketplacePage } from './clawHub';

const HOME = 'https://hub.example';
// The slash at the end must be gone from the results, otherwise the addresses below would contain
// two in a row.
beforeEach(() => void vi.stubEnv('OPENCLAW_CLAWHUB_URL', `${HOME}/`));
afterEach(() => void vi.unstubAllEnvs());

// A limit of 0.5 is rounded down to 0 and counts as not given, so it becomes 50, while -3 is
// raised to 1 and 80 cut to 50. A search drops the cursor.
test.each([
  [{}, 'skills?limit=50&sort=downloads'],
  [{ query: '   ', limit: 0.5, cursor: 'a b' }, 'skills?limit=50&sort=downloads&cursor=a+b'],
  [{ limit: -3 }, 'skills?limit=1&sort=downloads'],
  [{ query: ' pdf & co ', limit: 80, cursor: 'x' }, 'search?limit=50&q=pdf+%26+co'],
  [{ query: 'a'.repeat(250), limit: 7 }, `search?limit=7&q=${'a'.repeat(200)}`],
])('%j asks for %s', (query, address) => {
  expect(buildClawHubMarketplaceUrl(query)).toBe(`${HOME}/api/v1/${address}`);
});

/**
 * The 7 and the null must be skipped without spoiling the page. An entry that is left out gives
 * undefined here.
 */
const read = (item: object) => parseClawHubMarketplacePage(JSON.stringify({ items: [item, 7, null] }), false).skills[0];

// The version 3 is a number and not a text, yet it keeps `latestVersion` from being used, so the
// result is `0.0.0`.
test.each([
  [{ slug: 'a/b' }, undefined],
  [{ slug: '-a' }, undefined],
  [
    { slug: 'a', tags: { latest: '2.0' } },
    { id: 'a', name: 'a', description: 'a', url: `${HOME}/skills/a`, version: '2.0' },
  ],
  [
    {
      slug: 'a',
      ownerHandle: 'x y',
      canonicalUrl: '/p/a',
      summary: ' Does. ',
      version: 3,
      latestVersion: { version: '4' },
    },
    {
      url: `${HOME}/skills/x%20y/a`,
      version: '0.0.0',
      description: 'Does.',
      source: { from: 'ClawHub', url: `${HOME}/p/a`, author: 'x y' },
    },
  ],
  [
    {
      native: {
        ownerHandle: 'x',
        skill: { slug: 'a', displayName: 'A', latestVersion: { version: '1' }, tags: { latest: '9' } },
      },
    },
    { id: 'a', name: 'A', version: '1', source: { from: 'ClawHub', url: `${HOME}/skills/x/a`, author: 'x' } },
  ],
])('reads %j', (item, expected) => {
  if (expected) expect(read(item)).toMatchObject(expected);
  else expect(read(item)).toBeUndefined();
});

// The list is expected under `results` for a search and under `items` otherwise; the wrong one is
// an error, not an empty page.
test('only a list has a next page', () => {
  expect(parseClawHubMarketplacePage('{"items":[],"nextCursor":"n"}', false)).toEqual({ skills: [], nextCursor: 'n' });
  expect(parseClawHubMarketplacePage('{"results":[],"nextCursor":"n"}', true)).toEqual({
    skills: [],
    nextCursor: null,
  });
  expect(() => parseClawHubMarketplacePage('[]', false)).toThrow('Invalid ClawHub response');
  expect(() => parseClawHubMarketplacePage('{"items":[]}', true)).toThrow('Invalid ClawHub skill list');
});
