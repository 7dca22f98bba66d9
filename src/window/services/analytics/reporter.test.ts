// @vitest-environment happy-dom
import type { ApiRequestOptions } from '@shared/accounts/bridge';
import { installTestBridge } from '@support/windowBridge';
import { authSlice } from '@window/state/authSlice';
import { store } from '@window/state/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { configService } from '../config';
import { reportAnalytics } from './reporter';

const { setAccountService, setLoggedIn, setLoggedOut } = authSlice.actions;
const SERVICE = { api: 'https://account.example.com', portal: 'https://portal.example.com' };

/**
 * The address of each request in the current test. Event fields travel in the query string, so
 * nothing else needs to be kept.
 */
let sent: URL[];
let stored: Record<string, unknown>;

beforeEach(async () => {
  for (const level of ['debug', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  sent = [];
  const bridge = installTestBridge(
    {
      'app:getVersion': () => '1.2.3',
      'app:getKeyfromAttribution': () => ({ firstKeyfrom: 'official', latestKeyfrom: 'partner' }),
      'api:fetch': ({ url }: ApiRequestOptions) => {
        sent.push(new URL(url));
        return { ok: true, status: 200 };
      },
    },
    { privacy_agreed: true },
  );
  // This is the bridge's own record, so a test can take the privacy agreement away by deleting its
  // key.
  stored = bridge.stored;
  // Set again for each test, because one case below switches analytics off.
  await configService.updateConfig({ usageAnalyticsEnabled: true, language: 'en' });
  store.dispatch(setAccountService(SERVICE));
});
afterEach(() => {
  store.dispatch(setLoggedOut());
  store.dispatch(setAccountService(null));
  vi.restoreAllMocks();
});

/**
 * `log_Usid` is made up to show that the reporter's own value wins, and `nothing` that undefined
 * fields are dropped, while `false` must arrive as text.
 */
const report = () =>
  reportAnalytics({ action: 'vudizizad_mcp_enabled', isOn: false, count: 2, log_Usid: 'made up', nothing: undefined });

// The installation id is kept for the life of the module, so this has to be the first test that
// sends: after an earlier report, this test's `stored` might lack the id.
test('an event goes to the account service with what is known of the installation', async () => {
  expect(await report()).toBe(true);
  expect(`${sent[0]!.origin}${sent[0]!.pathname}`).toBe('https://account.example.com/api/analytics/events');
  const fields = Object.fromEntries(sent[0]!.searchParams);
  expect(fields).toEqual({
    action: 'vudizizad_mcp_enabled',
    isOn: 'false',
    count: '2',
    product: 'vorlo-code',
    category: 'actions',
    app_version: '1.2.3',
    os_platform: 'linux',
    os_arch: 'x64',
    language: 'en',
    uuid: stored.installation_uuid,
    firstKeyfrom: 'official',
    latestKeyfrom: 'partner',
    is_logged_in: 'false',
    log_Usid: '',
    uts: expect.stringMatching(/^\d+$/),
  });
  // The comparison above would also hold if both ids were missing. The length of a UUID, 32 digits
  // and 4 hyphens, rules that out.
  expect(fields.uuid).toHaveLength(36);

  // The login state is read for each event and not kept like the installation's data, so the
  // second report must show the new user.
  store.dispatch(setLoggedIn({ user: { zemid: 'ann' }, quota: null }));
  await report();
  expect(Object.fromEntries(sent[1]!.searchParams)).toMatchObject({ is_logged_in: 'true', log_Usid: 'ann' });
});

// Each case takes away one of the conditions that `beforeEach` has set up, so the others cannot be
// what stops the event.
test.each<[string, () => unknown]>([
  ['there is no account service', () => store.dispatch(setAccountService(null))],
  ['the user has not accepted the privacy notice', () => delete stored.privacy_agreed],
  ['the user has switched it off', () => configService.updateConfig({ usageAnalyticsEnabled: false })],
])('nothing is sent if %s', async (_, change) => {
  await change();
  expect(await report()).toBe(false);
  expect(sent).toEqual([]);
});
