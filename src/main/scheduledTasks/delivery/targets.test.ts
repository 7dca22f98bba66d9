/*
 * Checks how a scheduled task finds where to announce its result: which channels are offered,
 * which account a bot has, how a target is written and which agent owns a conversation. Each test
 * builds its own small data and wraps the function in a short helper, so that only the varying
 * argument shows. No state is shared between the tests. Many cases turn on ids that differ only in
 * letter case or prefix but mean the same peer.
 */
import type { IMGatewayManager, IMSessionMapping } from '@main/im/types';
import { expect, test } from 'vitest';
import { deriveYaviRuntimeAccountId, listScheduledTaskChannels } from './channels';
import {
  dedupeConversationMappings,
  filterConversationMappingsForSelectedAccount,
  resolveConversationAgentIdFromMappings,
} from './conversations';
import { resolveGroupDeliveryTargetFromSessions, resolveImDeliveryHintsFromSessions } from './sessionEntries';

/**
 * The cast covers a mapping with just these two fields, so a function tested with it can't depend
 * on others.
 */
const mapping = (imConversationId: string, agentId?: string) => ({ imConversationId, agentId }) as IMSessionMapping;
const ids = (mappings: IMSessionMapping[]) => mappings.map(({ imConversationId }) => imConversationId);

test('each enabled bot is offered, and every platform while there are no settings', () => {
  // Covers a name with spaces, a missing name, a disabled bot, a platform without instances, and
  // an email bot that is enabled but not expected in the list.
  const config = {
    dingtalk: {
      instances: [
        { instanceId: '0123456789', instanceName: ' Ann ', enabled: true },
        { instanceId: 'abcdefghij', enabled: true },
        { instanceId: 'off', enabled: false },
      ],
    },
    weixin: { enabled: true },
    email: { instances: [{ instanceId: 'mail', enabled: true }] },
    feishu: { instances: [] },
  };
  const channels = (settings: IMGatewayManager['getConfig']) =>
    listScheduledTaskChannels({ getConfig: settings } as IMGatewayManager);
  // An account id is the start of the instance id: "0123456789" gives "01234567". The order is
  // also checked, and it is not that of the settings, where dingtalk comes first.
  expect(channels(() => config)).toEqual([
    { value: 'openclaw-weixin', label: 'WeChat' },
    { value: 'dingtalk-connector', label: 'Ann', accountId: '01234567', filterAccountId: '01234567' },
    { value: 'dingtalk-connector', label: '', accountId: 'abcdefgh', filterAccountId: 'abcdefgh' },
  ]);
  // This count has to change together with the set of channels on offer.
  expect(channels(() => null)).toHaveLength(11);
});

// A token of three parts gives its first two, whether bars or dashes divide them. One of four
// parts gives no account by itself, so the separate fields are used, and both of them are needed.
test.each([
  [{ yaviToken: ' app | user | secret ' }, 'app:user'],
  [{ yaviToken: 'app-user-secret' }, 'app:user'],
  [{ yaviToken: 'a-b-c-d', appKey: 'app', account: 'user' }, 'app:user'],
  [{ yaviToken: 'a-b-c-d', appKey: 'app' }, undefined],
])('the bot %j has the account %s', (bot, account) => {
  expect(deriveYaviRuntimeAccountId(bot)).toBe(account);
});

test('a target takes the letters and the account of the session that was last used', () => {
  // The wanted "group:cid" matches "direct:CID" and "Cid", since prefix and case don't count. The
  // feishu session is the newest, with 9, but belongs to another platform, and the text "noise" is
  // no record.
  const sessions = [
    { lastChannel: 'dingtalk', lastTo: 'user:Ann', lastAccountId: 'a', updatedAt: 1 },
    { deliveryContext: { channel: 'dingtalk-connector', to: 'direct:CID', accountId: 'b' }, updatedAt: 2 },
    { lastChannel: 'dingtalk', lastTo: 'Cid', lastAccountId: 'a', updatedAt: 1 },
    { lastChannel: 'feishu', lastTo: 'cid', updatedAt: 9 },
    'noise',
  ];
  const find = (preferredAccountId?: string) =>
    resolveImDeliveryHintsFromSessions({ sessions, channel: 'dingtalk', peerId: 'group:cid', preferredAccountId });
  expect(find()).toEqual({ to: 'direct:CID', accountId: 'b' });
  // The preferred account wins with time 1 over the newer session with time 2.
  expect(find('a')).toEqual({ to: 'Cid', accountId: 'a' });
  // No session has this account, so all matching ones compete again and the newest wins.
  expect(find('unknown')).toEqual({ to: 'direct:CID', accountId: 'b' });
});

test("a group's id is only restored if one group can be meant", () => {
  const session = (to: string, accountId = 'a') => ({
    origin: { chatType: 'group', provider: 'wecom', accountId, to },
  });
  const find = (sessions: object[], preferredAccountId?: string) =>
    resolveGroupDeliveryTargetFromSessions({ sessions, platform: 'wecom', peerId: 'cid', preferredAccountId });
  // The first two both give "CiD" and count as one. The third has the right peer but is not a
  // group.
  expect(find([session('wecom:group:CiD'), session('CiD'), session('direct:CID')])).toBe('CiD');
  // Two spellings could be two groups, so neither is chosen. Naming account b leaves only one of
  // them.
  expect(find([session('CiD'), session('CID', 'b')])).toBeUndefined();
  expect(find([session('CiD'), session('CID', 'b')], 'b')).toBe('CID');
});

test('the agent of a conversation is that of the bot, else the one that answered last', () => {
  const mappings = [mapping('group:cid', 'ops'), mapping('group:cid', 'sales'), mapping('b:direct:ann', 'main')];
  const platformAgentBindings = { 'feishu:b123': 'sales' };
  const find = (target: string, account?: string) =>
    resolveConversationAgentIdFromMappings(mappings, target, account, { platform: 'feishu', platformAgentBindings });
  // Without an account the first mapping that fits decides, so the order of the list matters.
  expect(find('CID')).toBe('ops');
  expect(find('CID', 'b')).toBe('sales');
  // No mapping for Ann belongs to the bound agent "sales", so the agent of the mapping itself is
  // returned. The other account prefix and the capital letter don't prevent the match.
  expect(find('x:direct:Ann', 'b')).toBe('main');
  expect(find('nobody')).toBeUndefined();
});

test('a bot has its own conversations and the groups of its agent, each once', () => {
  const mappings = [
    mapping('group:cid', 'ops'),
    mapping('group:other', 'sales'),
    mapping('a:direct:cid', 'ops'),
    mapping('a:direct:ann', 'ops'),
    mapping('b:direct:ANN', 'ops'),
    mapping('a:direct:ann:heartbeat', 'ops'),
  ];
  const filter = (bindings?: Record<string, string>) =>
    ids(filterConversationMappingsForSelectedAccount(mappings, 'feishu', 'a', bindings));
  // The group of "sales" is gone, and so is the direct conversation with the same peer as
  // "group:cid".
  expect(filter({ feishu: 'ops' })).toEqual(['group:cid', 'a:direct:ann', 'b:direct:ANN', 'a:direct:ann:heartbeat']);
  expect(filter({})).not.toContain('group:cid');
  // Without bindings nothing is filtered, whereas an empty set of them removes the group above.
  expect(filter()).toHaveLength(6);
  // The last three differ only in account, case and the heartbeat suffix, so the first stands for
  // all.
  expect(ids(dedupeConversationMappings(mappings.slice(3)))).toEqual(['a:direct:ann']);
});
