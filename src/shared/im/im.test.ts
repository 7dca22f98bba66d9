/*
 * Fixes the results of the platform lookups and of splitting conversation ids. Display names are
 * checked on the same rows as the parse they are built from.
 */
import { describe, expect, test } from 'vitest';
import { imConversationDisplayName, parseImConversationId } from './conversationId';
import { PlatformRegistry } from './platforms';

describe('PlatformRegistry', () => {
  // Email is filed under `china` and stands last in the table, so adding or moving a row can
  // change these expectations.
  test('lists platforms in table order, by region too', () => {
    expect(PlatformRegistry.platforms).toHaveLength(11);
    expect(PlatformRegistry.platformsByRegion('global')).toEqual(['telegram', 'discord']);
    expect(PlatformRegistry.platformsByRegion('china').at(-1)).toBe('email');
    expect(PlatformRegistry.channelOptions()[1]).toEqual({ value: 'dingtalk-connector', label: 'DingTalk' });
  });

  // The lookup knows channel names and aliases, not our ids: `qq` fails because its channel is
  // `qqbot`. Case matters, as `WeCom` shows.
  test.each([
    ['qqbot', 'qq'],
    ['qq', undefined],
    ['openclaw-weixin', 'weixin'],
    ['dingtalk', 'dingtalk'],
    ['dingtalk-connector', 'dingtalk'],
    ['sorvex-email', 'email'],
    ['WeCom', undefined],
  ])('the channel %s belongs to %s', (channel, platform) => {
    expect(PlatformRegistry.platformOfChannel(channel)).toBe(platform);
    expect(PlatformRegistry.isIMChannel(channel)).toBe(platform !== undefined);
  });

  test('refuses to name the logo of a platform it does not know', () => {
    expect(PlatformRegistry.get('matrix')).toBeUndefined();
    expect(() => PlatformRegistry.logo('matrix' as never)).toThrow('matrix');
  });
});

test.each([
  [' group:12345 ', { peerKind: 'group', peerId: '12345' }, '12345'],
  ['bot1:direct:jo@example.com', { accountId: 'bot1', peerKind: 'direct', peerId: 'jo@example.com' }, 'jo'],
  ['a:b:channel:x:y', { accountId: 'a:b', peerKind: 'channel', peerId: 'x:y' }, 'x:y'],
  ['direct:group:7', { peerKind: 'direct', peerId: 'group:7' }, 'group:7'],
  ['direct:', { peerId: 'direct:' }, 'direct:'],
  [':direct:9', { accountId: '', peerKind: 'direct', peerId: '9' }, '9'],
  ['Direct:9', { peerId: 'Direct:9' }, 'Direct:9'],
  ['@example.com', { peerId: '@example.com' }, '@example.com'],
])('%j is the conversation %j, shown as %s', (id, parsed, name) => {
  expect(parseImConversationId(id)).toEqual(parsed);
  expect(imConversationDisplayName(id)).toBe(name);
});
