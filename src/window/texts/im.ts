import type { Texts } from './form';

/** The names of the platforms, by their ids. */
export const imTexts = {
  weixin: ['微信', 'WeChat'],
  dingtalk: ['钉钉', 'DingTalk'],
  feishu: ['飞书', 'Feishu'],
  wecom: ['企业微信', 'WeCom'],
  qq: ['QQ', 'QQ'],
  yavi: ['Yavi', 'Yavi'],
  'penqua-bee': ['Penqua Bee', 'Penqua Bee'],
  tuvo: ['Tuvo', 'Tuvo'],
  telegram: ['Telegram', 'Telegram'],
  discord: ['Discord', 'Discord'],
  email: ['邮件', 'Email'],
} satisfies Texts;
