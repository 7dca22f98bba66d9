/*
 * Supplies the Chinese and English wording for signing in to a coding plan, looking at its quotas
 * and picking one of its keys. The table is plain data: `index.ts` spreads it into the one table
 * of the window, so its keys share a namespace with those of the other families. The shared prefix
 * keeps them apart there.
 */
import type { Texts } from './form';

/**
 * `satisfies Texts` checks that each entry is a pair, Chinese first, yet keeps the key names; an
 * annotation `: Texts` would widen them to `string` and `TextKey` would lose them. Some entries
 * are halves of a phrase: "Valid until" goes on with a date or with "further notice", so the
 * latter stays lower case. "left / total" gives the order of two numbers, what remains coming
 * first. The rejected-key text names two causes, a refused key and a key without models, so it
 * fits either. `{name}` must be spelled alike in both languages.
 */
export const codingPlanTexts = {
  codingPlanTab: ['编程套餐', 'Coding plan'],
  codingPlanOfficialProvider: ['官方编程套餐', 'Official coding plan'],
  codingPlanIntro: [
    '登录你的编程套餐账号，选择一个密钥，就可以使用套餐中的模型。',
    'Sign in to your coding plan and choose one of its keys to work with its models.',
  ],
  codingPlanEmail: ['邮箱', 'Email'],
  codingPlanPassword: ['密码', 'Password'],
  codingPlanSigningIn: ['正在登录…', 'Signing in…'],
  codingPlanSigningOut: ['正在退出…', 'Signing out…'],
  codingPlanSignedInAs: ['已登录：{name}', 'Signed in as {name}'],

  codingPlanLoginRequiredFields: ['请填写邮箱和密码', 'Enter your email address and password'],
  codingPlanInvalidCredentials: ['邮箱或密码不正确', 'The email address or the password is wrong'],
  codingPlanNetworkError: [
    '无法连接编程套餐服务，请检查网络后重试。',
    'The coding plan could not be reached. Check your network and try again.',
  ],
  codingPlanSessionExpired: ['登录已失效，请重新登录。', 'This sign-in is not valid any more. Sign in again.'],
  codingPlanSecureStorageUnavailable: [
    '密钥只能保存在系统的密钥库中，而现在无法使用密钥库。请解锁或安装密钥库（例如 GNOME Keyring），然后重新启动程序。',
    "The key may only be kept in your system's key store, which cannot be used now. Unlock or install one, such as GNOME Keyring, and start the program again.",
  ],
  codingPlanLoadFailed: [
    '编程套餐服务出现问题，请稍后重试。',
    'Something went wrong at the coding plan. Try again later.',
  ],

  codingPlanNoPlans: ['这个账号还没有套餐', 'This account has no plan yet'],
  codingPlanExpiresAt: ['到期时间', 'Valid until'],
  codingPlanNoExpiry: ['长期有效', 'further notice'],
  codingPlanCalls: ['调用次数', 'Calls'],
  codingPlanTotalQuota: ['总额度', 'Total quota'],
  codingPlanQuotaLeft: ['剩余 / 总计', 'left / total'],
  codingPlanFiveHourWindow: ['5 小时用量', 'Last 5 hours'],
  codingPlanWeeklyWindow: ['每周用量', 'This week'],
  codingPlanMonthlyWindow: ['每月用量', 'This month'],
  codingPlanResetsAt: ['重置时间', 'Starts over'],
  codingPlanNoKeys: ['这个套餐还没有密钥', 'This plan has no keys yet'],
  codingPlanUnboundKeys: ['未绑定套餐的密钥', 'Keys without a plan'],

  codingPlanConfigure: ['使用', 'Use'],
  codingPlanConfigureNamed: ['使用密钥 {name}', 'Use the key {name}'],
  codingPlanConfiguring: ['正在设置…', 'Setting up…'],
  codingPlanConfigured: ['使用中', 'In use'],
  codingPlanConfigureSuccess: ['现在可以使用套餐中的模型了', 'The models of your plan are ready to use'],
  codingPlanKeyRejected: [
    '套餐服务不接受这个密钥，或它没有可用的模型。请选择其他密钥。',
    'The coding plan does not accept this key, or it has no models. Choose another one.',
  ],
  codingPlanConfigureFailed: ['未能设置这个密钥，请重试。', 'This key could not be set up. Try again.'],

  codingPlanKeyInUse: ['正在使用你的编程套餐密钥', 'Your coding plan’s key is in use'],
  codingPlanNeedsKey: [
    '这些模型包含在编程套餐中。请先选择套餐的一个密钥。',
    'These models come with a coding plan. Choose one of its keys first.',
  ],
  codingPlanChooseKey: ['选择密钥', 'Choose a key'],
  codingPlanManage: ['管理编程套餐', 'Manage your coding plan'],
} satisfies Texts;
