/*
 * Checks how a channel name is resolved, remembered and added to requests, against a main program
 * that is created anew for each test. `keyfromOf` builds a new object over the same store at every
 * call, so what one object records and another returns has to come from storage and not from a
 * cache. The number of warnings belongs to the expected results, since a rejected name and an
 * absent one both end as official.
 */
import fs from 'node:fs';
import path from 'node:path';
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AuthStore } from './authStore';
import { Keyfrom, resolveCurrentKeyfrom } from './keyfrom';

const warn = vi.spyOn(console, 'warn');
let main: Awaited<ReturnType<typeof createTestMain>>['main'];
let resources: string;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // The spy is made once for the whole file, so calls counted in an earlier test have to be
  // cleared here.
  warn.mockReset();
  const created = await createTestMain();
  onTestFinished(created.stop);
  main = created.main;
  resources = main.shell.app.paths.resources;
});

const keyfromOf = () => new Keyfrom({ store: main.store, auth: new AuthStore(main.store), app: main.shell.app });

// Without a build text no file is written. `{}` holds no name and gives official silently, while
// 65 characters, one more than the pattern admits, give official with a warning.
test.each<[NodeJS.ProcessEnv, build: string | undefined, keyfrom: string, warnings: number]>([
  [{ NODE_ENV: 'development', KEYFROM: ' Partner_01 ' }, '{"keyfrom":"shop"}', 'partner_01', 0],
  [{ ELECTRON_START_URL: 'http://a', KEYFROM: 'a b' }, undefined, 'official', 1],
  [{ KEYFROM: 'partner' }, '{"keyfrom":"shop"}', 'shop', 0],
  [{}, `{"keyfrom":"${'a'.repeat(65)}"}`, 'official', 1],
  [{}, '{}', 'official', 0],
  [{}, '{broken', 'official', 1],
  [{}, undefined, 'official', 0],
])('with %j and the build file %s, the channel is %s', (env, build, keyfrom, warnings) => {
  if (build) {
    fs.mkdirSync(path.join(resources, 'keyfrom'));
    fs.writeFileSync(path.join(resources, 'keyfrom', 'keyfrom.json'), build);
  }
  expect(resolveCurrentKeyfrom(resources, env)).toBe(keyfrom);
  expect(warn).toHaveBeenCalledTimes(warnings);
});

test('keeps the first channel and follows the latest', () => {
  keyfromOf().initializeKeyfromAttribution('shop', 1);
  keyfromOf().initializeKeyfromAttribution('partner', 2);
  expect(keyfromOf().getKeyfromAttribution()).toEqual({ firstKeyfrom: 'shop', latestKeyfrom: 'partner', updatedAt: 2 });

  // The capital letter makes the whole record invalid, so the next start counts as the first one.
  main.store.set('keyfrom.attribution.v1', { firstKeyfrom: 'Shop', latestKeyfrom: 'partner', updatedAt: 2 });
  expect(keyfromOf().initializeKeyfromAttribution('other', 3).firstKeyfrom).toBe('other');
  expect(warn).toHaveBeenCalledOnce();
});

test('names the installation and the signed-in user in requests', () => {
  const keyfrom = keyfromOf();
  // The uuid is random, so its form is checked here, and both requests below must repeat the same
  // one.
  const { uuid, ...signedOut } = keyfrom.buildKeyfromPayload();
  expect(uuid).toMatch(/^[\da-f-]{36}$/);
  expect(signedOut).toEqual({ firstKeyfrom: 'official', latestKeyfrom: 'official', version: '1' });

  // A blank `zemid` is passed over in favour of `userId`, whose `&` has to survive the query.
  new AuthStore(main.store).saveAuthUser({ zemid: ' ', userId: 'u&1' });
  expect(keyfrom.withKeyfromBody({ code: 'c', version: 'mine' })).toEqual({
    code: 'c',
    uuid,
    userId: 'u&1',
    ...signedOut,
  });
  const query = new URL(keyfrom.appendKeyfromQuery('https://a.example/models?all=1')).searchParams;
  expect(Object.fromEntries(query)).toEqual({ all: '1', uuid, userId: 'u&1', ...signedOut });
});
