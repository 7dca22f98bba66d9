/*
 * Pins the session key formats with tables of inputs and expected results. Some rows cover keys of
 * managed sessions, scheduled jobs and subagents, others the keys of IM conversations. The channel
 * parser has to turn down the keys of the first group, because both kinds can start with
 * `agent:<id>:`. The last tables check which agent a binding selects and how a conversation is
 * named for display.
 */
import { describe, expect, test } from 'vitest';
import {
  buildChannelDisplayName,
  extractAccountIdFromKey,
  parseChannelSessionKey,
  resolveAgentBinding,
} from './channelKeys';
import {
  buildManagedSessionKey,
  extractAgentIdFromKey,
  isManagedSessionKey,
  MAIN_AGENT_SESSION_RE,
  parseAgentIdFromSubagentSessionKey,
  parseCronSessionKey,
  parseManagedSessionKey,
} from './sessionKeys';

describe('managed keys', () => {
  // The builder does not validate: an empty session id gives `agent:main:crubelai:`, which the
  // parser then rejects. A blank agent id falls back to `main`.
  test('are built from trimmed ids', () => {
    expect(buildManagedSessionKey(' abc ', ' ')).toBe('agent:main:crubelai:abc');
    expect(isManagedSessionKey(buildManagedSessionKey(''))).toBe(false);
  });

  // Colons after the third belong to the session id, so `a:b` stays whole. The short form yields
  // no `agentId`, and the `crubelai` segment must be in lower case.
  test.each([
    ['crubelai:abc', { sessionId: 'abc' }],
    [' agent:main:crubelai:a:b ', { agentId: 'main', sessionId: 'a:b' }],
    ['agent:main:CRUBELAI:x', undefined],
    ['agent: :crubelai:x', undefined],
    [undefined, undefined],
  ])('%j', (key, parsed) => {
    expect(parseManagedSessionKey(key)).toEqual(parsed);
  });
});

/**
 * Builds a key whose tail is JSON and so has colons of its own, such as
 * `agent:main:openai-user:{"channel":"dingtalk-connector","accountid":"a"}`.
 */
const context = (fields: object) =>
  `agent:main:openai-user:${JSON.stringify({ channel: 'dingtalk-connector', ...fields })}`;

describe('parseChannelSessionKey', () => {
  // In the JSON form `peerid` wins over `accountid`, and with neither the JSON text itself becomes
  // the conversation id.
  test.each([
    ['agent:main:telegram:direct:123', 'telegram direct:123'],
    ['agent:main:feishu:abcd1234:group:oc_x', 'feishu abcd1234:group:oc_x'],
    ['agent:main:openai-user:dingtalk-connector:cid1', 'dingtalk cid1'],
    [context({ peerid: 'cid9', accountid: 'a' }), 'dingtalk cid9'],
    [context({ accountid: 'a' }), 'dingtalk a'],
    [context({}), 'dingtalk {"channel":"dingtalk-connector"}'],
    ['qqbot:123', 'qq 123'],
  ])('%s', (key, conversation) => {
    const { platform, conversationId } = parseChannelSessionKey(key)!;
    expect(`${platform} ${conversationId}`).toBe(conversation);
  });

  // `qq:123` gives nothing although `qqbot:123` parses, since the key must use the runtime's
  // channel name.
  test.each([
    'qq:123',
    ':123',
    'telegram:',
    'agent:main:telegram:',
    'agent:main:telegram',
    'agent:main:main',
    'agent:main:cron:job1:run:r1',
    'agent:main:subagent:u',
    'agent:main:crubelai:telegram:1',
    'agent:main:x:{broken',
    '',
    undefined,
  ])('none in %j', key => {
    expect(parseChannelSessionKey(key)).toBeUndefined();
  });
});

// The agent id must be followed by a colon, so `agent:main` has none. The account is the segment
// before the peer kind: `oc_1` comes after `group` and does not count.
test.each([
  ['agent:ops:x', 'ops', undefined],
  ['agent::x', undefined, undefined],
  ['agent:main', undefined, undefined],
  ['agent:main:feishu:abcd1234:direct:ou_1', 'main', 'abcd1234'],
  ['agent:main:feishu:direct:ou_1', 'main', undefined],
  ['agent:main:feishu:group:oc_1:x', 'main', undefined],
  [context({ accountid: 'acct' }), 'main', 'acct'],
])('%s has agent %s and account %s', (key, agentId, accountId) => {
  expect(extractAgentIdFromKey(key)).toBe(agentId);
  expect(extractAccountIdFromKey(key)).toBe(accountId);
});

// The job id keeps its case while `cron` is written in lower case. Dropping `run:r:9` gives the
// runs of one job the same cache key.
test.each([
  ['CRON:Job1', { jobId: 'Job1', cacheKey: 'cron:Job1' }],
  ['agent:ops:cron:job-1:run:r:9', { agentId: 'ops', jobId: 'job-1', cacheKey: 'agent:ops:cron:job-1' }],
  ['cron:job 1', undefined],
  ['agent:ops:cron:job-1:extra', undefined],
])('scheduled job in %s', (key, parsed) => {
  expect(parseCronSessionKey(key)).toEqual(parsed);
});

// Both patterns are anchored at the start, so a subagent key behind `announce:v1:` yields no
// agent.
test('tells main sessions and subagents', () => {
  expect(MAIN_AGENT_SESSION_RE.test('agent:secondary:main')).toBe(true);
  expect(MAIN_AGENT_SESSION_RE.test('agent:main:MAIN')).toBe(false);
  expect(parseAgentIdFromSubagentSessionKey('agent:ops:subagent:u')).toBe('ops');
  expect(parseAgentIdFromSubagentSessionKey('announce:v1:agent:ops:subagent:u')).toBeUndefined();
});

// The account passed in can be shorter than the one in the binding: `abcd1234` finds
// `feishu:abcd1234-5678`. The unmatched `ffff` falls back to the platform's own binding.
test.each([
  [undefined, 'feishu', 'abcd1234', 'main'],
  [{ feishu: 'a', 'feishu:abcd1234-5678': 'b' }, 'feishu', 'abcd1234', 'b'],
  [{ feishu: 'a', 'feishu:abcd1234-5678': 'b' }, 'feishu', 'ffff', 'a'],
  [{ 'weixin:abcd': 'b' }, 'weixin', 'abcd', 'main'],
])('bindings %j give %s %s the agent %s', (bindings, platform, accountId, agentId) => {
  expect(resolveAgentBinding(bindings, platform, accountId)).toBe(agentId);
});

// Long ids are cut to 20 characters: the direct peer keeps its first 20, the plain `oc_` id its
// last 20.
test.each([
  ['bot1:group:12345@corp.example', 'group:12345'],
  ['direct:jo@example.com', 'jo'],
  ['abcd1234:direct:ou_0123456789abcdefghij', 'ou_0123456789abcdefg'],
  ['oc_0123456789abcdefghijklmn', '456789abcdefghijklmn'],
  ['channel:', 'ch:channel:'],
])('%s is shown as %s', (conversationId, name) => {
  expect(buildChannelDisplayName(conversationId)).toBe(name);
});
