/*
 * Holds the account texts as pairs and builds the lookup function `t` from them. Each pair has
 * Chinese first and English second; only the position tells them apart, so a new entry must keep
 * that order.
 */
import { translator } from '@main/ground/i18n';

/**
 * `as const` keeps the keys and pairs exact in the type instead of widening them to lists of
 * strings.
 */
export const accountTexts = {
  authPlanFree: ['免费版', 'Free'],
  authPlanStandard: ['标准版', 'Standard'],
  accountServiceUnreachable: [
    '无法连接到账号服务。请检查网络后重试。',
    'The account service cannot be reached. Check the network and try again.',
  ],
  serverModelMetadataUnavailable: [
    '此模型来自你的账号，但现在无法连接到账号。请重新登录，或选择其他模型。',
    'This model comes with your account, which cannot be reached now. Sign in again or choose another model.',
  ],
  serverModelRuntimeProfileUnsupported: [
    '此版本的程序还不支持这个模型。请更新程序，或选择其他模型。',
    'This version of the program does not support this model yet. Update the program or choose another model.',
  ],
  serverModelToolCallingUnavailable: [
    '此模型目前不能使用工具，因此无法执行任务。请选择其他模型。',
    'This model cannot use tools at present, so it cannot do tasks. Choose another model.',
  ],
  serverModelAgenticNotReady: [
    '此模型尚未开放执行任务。请稍后再试，或选择其他模型。',
    'This model is not open for tasks yet. Try again later or choose another model.',
  ],
} as const;

export const t = translator(accountTexts);
