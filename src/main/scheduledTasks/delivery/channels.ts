/*
 * Works out which messenger channels, and which bots on them, can be offered for announcing a
 * result. The registry's options are narrowed by the gateway's settings: a platform that is not
 * enabled disappears, one with several bots becomes one option per usable bot, and the others stay
 * single.
 */
import type { IMGatewayManager } from '@main/im/types';
import { PlatformRegistry } from '@shared/im';
import { isRecord } from '@shared/json';
import type { ScheduledTaskChannelOption } from '@shared/scheduledTasks/records';
import { asNonEmptyString } from './sessionEntries';

/** Platforms that can have several bots and are offered. The settings of e-mail are of another form. */
const MULTI_INSTANCE_CONFIG_KEYS: readonly string[] = [
  'dingtalk',
  'feishu',
  'yavi',
  'qq',
  'wecom',
  'telegram',
  'discord',
  'tuvo',
];
const ACCOUNT_KEY_CHARS = 8;

/** Lists the bots that a task can announce its result through. */
export function listScheduledTaskChannels(im: IMGatewayManager | null): ScheduledTaskChannelOption[] {
  const config = im?.getConfig();
  const all = PlatformRegistry.channelOptions();
  // Without settings nothing can be ruled out, so the registry's options are returned unfiltered.
  if (!config) return all;
  return all.flatMap(option => {
    const platform = PlatformRegistry.platformOfChannel(option.value);
    if (!platform || !isConfigKeyEnabled(platform, config[platform])) return [];
    const bots = enabledBots(platform, config[platform]);
    // An enabled platform that has no bot list, or whose bots yield no account id, keeps its plain
    // option without an account.
    return bots.length > 0 ? bots.map(bot => ({ value: option.value, ...bot })) : [option];
  });
}

export function isConfigKeyEnabled(key: string, value: unknown): boolean {
  if (!isRecord(value)) return false;
  if (!MULTI_INSTANCE_CONFIG_KEYS.includes(key)) return value.enabled === true;
  return Array.isArray(value.instances) && value.instances.some(bot => isRecord(bot) && bot.enabled === true);
}

/** Yavi names a bot's account by its app and its user. The token contains both. */
export function deriveYaviRuntimeAccountId(bot: unknown): string | undefined {
  if (!isRecord(bot)) return undefined;
  const token = asNonEmptyString(bot.yaviToken);
  // A bar takes precedence, so hyphens inside the parts survive: 'k1|u-2|x' gives 'k1:u-2', while
  // 'k1-u2-x' gives 'k1:u2'. With another number of parts, or an empty first or second one, the
  // separate appKey and account are used.
  const parts = token?.split(token.includes('|') ? '|' : '-').map(part => part.trim());
  if (parts?.length === 3 && parts[0] && parts[1]) return `${parts[0]}:${parts[1]}`;
  const appKey = asNonEmptyString(bot.appKey);
  const account = asNonEmptyString(bot.account);
  return appKey && account ? `${appKey}:${account}` : undefined;
}

function enabledBots(platform: string, config: unknown): Omit<ScheduledTaskChannelOption, 'value'>[] {
  if (!MULTI_INSTANCE_CONFIG_KEYS.includes(platform) || !isRecord(config) || !Array.isArray(config.instances))
    return [];
  return config.instances.flatMap(bot => {
    if (!isRecord(bot) || !bot.enabled) return [];
    const key = asNonEmptyString(bot.instanceId)?.slice(0, ACCOUNT_KEY_CHARS);
    // The shortened instance id wins, for example 'a1b2c3d4e5' becomes 'a1b2c3d4'. Only Yavi has a
    // fallback; other bots without an id are left out.
    const accountId = key ?? (platform === 'yavi' ? deriveYaviRuntimeAccountId(bot) : undefined);
    if (!accountId) return [];
    return [{ label: asNonEmptyString(bot.instanceName) ?? '', accountId, filterAccountId: accountId }];
  });
}
