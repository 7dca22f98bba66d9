/*
 * Holds the labels of chat channels and scheduled sessions as pairs, Chinese before English where
 * the two differ, for `translator` to build `t`.
 */
import { translator } from '@main/ground/i18n';

export const syncTexts = {
  channelPrefixFeishu: ['飞书', 'Feishu'],
  channelPrefixDingtalk: ['钉钉', 'DingTalk'],
  channelPrefixWecom: ['企业微信', 'WeCom'],
  channelPrefixWeixin: ['微信', 'WeChat'],
  channelPrefixEmail: ['邮件', 'Email'],
  channelPrefixYavi: ['Yavi', 'Yavi'],
  cronSessionPrefix: ['定时', 'Scheduled'],
  channelPrefixPenquaBee: ['Penqua Bee', 'Penqua Bee'],
} as const;

export const t = translator(syncTexts);
