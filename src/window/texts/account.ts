/*
 * Holds the texts for signing in and out, for usage, credits, rewards and offers, and for the
 * models that come with an account. Each entry is a pair, Chinese first and English second, so the
 * order within a pair must not change. Names in braces, such as {reason} or {credits}, are places
 * for values. Both languages of a pair carry the same ones, and a new translation has to keep
 * their spelling.
 */
import type { Texts } from './form';

/**
 * `satisfies` checks the entries against `Texts` but keeps the exact keys in the type, which an
 * annotation would widen to those of `Texts`.
 */
export const accountTexts = {
  login: ['登录', 'Sign in'],
  myAccount: ['我的账号', 'My account'],
  browserNotOpened: ['未能打开浏览器', 'The browser could not be opened'],
  authLoginNotOpened: ['未能打开登录页面：{reason}', 'The sign-in page could not be opened: {reason}'],
  authLoginRefused: ['登录未成功：{reason}', 'You could not be signed in: {reason}'],
  authUnavailable: ['账号服务暂时无法连接', 'Your account cannot be reached right now'],

  authUsageOverview: ['用量概览', 'Usage'],
  authRecharge: ['充值', 'Buy credits'],
  authInvite: ['邀请好友', 'Invite friends'],
  authCreditsReset: ['积分重置活动', 'Credits reset'],
  authFinalReward: ['领取奖励', 'Claim your reward'],
  authLogout: ['退出登录', 'Sign out'],
  authLogoutFailed: ['未能退出登录：{reason}', 'You could not be signed out: {reason}'],
  authExpiresAt: ['有效期至', 'Valid until'],

  authFinalRewardAlt: ['送你 {credits} 积分', '{credits} free credits for you'],
  authFinalRewardAction: ['领取 {credits} 积分', 'Claim {credits} credits'],
  authFinalRewardClose: ['关闭奖励', 'Close the reward'],
  authFinalRewardClaimSuccess: [
    '已领取 {credits} 积分，有效期至 {date}',
    '{credits} credits are yours. They are valid until {date}',
  ],
  authFinalRewardClaimFailed: ['未能领取奖励', 'The reward could not be claimed'],

  authCreditsResetFloatTitle: ['你的积分可以重置', 'Your credits can be reset'],
  authCreditsResetFloatDescWithExpiry: ['{date}前有效', 'Until {date}'],
  authCreditsResetFloatAction: ['去重置', 'Reset them'],
  authPromoSubscriptionFloatTitle: ['你有一份优惠套餐', 'A special plan for you'],
  authPromoSubscriptionFloatDesc: ['可以用优惠价订阅', 'You can subscribe at a lower price'],
  authPromoSubscriptionFloatAction: ['查看套餐', 'See the plan'],

  modelsReturnWithAccount: [
    '账号服务暂时无法连接，恢复后即可继续使用内置模型。',
    'Your account cannot be reached right now. Its models come back with it.',
  ],
  modelsComeWithAccount: ['也可以登录账号，使用内置模型。', 'Or sign in to your account, which has models of its own.'],
  modelSelectorLoginTitle: ['登录后即可使用', 'Sign in to use this model'],
  modelSelectorLoginDesc: [
    '内置模型包含在你的账号中，不需要密钥。',
    'The built-in models come with your account. You need no key for them.',
  ],
  modelSelectorLoginBtn: ['登录', 'Sign in'],
  modelSelectorLearnMore: ['查看价格', 'See the prices'],
} satisfies Texts;
