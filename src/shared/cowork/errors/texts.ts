/** Each says what happened and what to do. Also used for replies in IM chats. */
export const coworkErrorTexts = {
  coworkErrorAuthInvalid: [
    'API 密钥无效或已过期。请在设置中检查该服务商的密钥。',
    'The API key is invalid or has expired. Check the key of this provider in the settings.',
  ],
  coworkErrorCrubelAILoginExpired: [
    '登录已过期。请重新登录后再试。',
    'Your sign-in has expired. Sign in again and retry.',
  ],
  coworkErrorOAuthInvalid: [
    '该服务商的登录授权已失效。请在设置中重新登录。',
    'The sign-in with this provider is no longer valid. Sign in again in the settings.',
  ],
  coworkErrorModelAccessDenied: [
    '你的账号无权使用此模型。请换一个模型，或向服务商申请权限。',
    'Your account may not use this model. Choose another one, or ask the provider for access.',
  ],
  coworkErrorQuotaExhausted: [
    '账号的额度已用完。请等待额度恢复，或换用其他模型。',
    "Your account's quota is used up. Wait until it renews, or choose another model.",
  ],
  coworkErrorFreeQuotaExhausted: [
    '今日免费额度已用完。请明天再试，或换用其他模型。',
    "Today's free quota is used up. Try again tomorrow, or choose another model.",
  ],
  coworkErrorInsufficientBalance: [
    '服务商账户余额不足。请充值，或换用其他模型。',
    'Your balance with the provider is too low. Top it up, or choose another model.',
  ],
  coworkErrorRateLimit: [
    '请求过于频繁，或服务商繁忙。请稍等片刻再试。',
    'The provider is busy or limits the number of requests. Wait a moment and try again.',
  ],
  coworkErrorModelResponseTimeout: [
    '模型长时间没有响应。请重试，或换一个模型。',
    'The model did not answer in time. Try again, or choose another model.',
  ],
  coworkErrorNetworkError: [
    '无法连接服务商。请检查网络和代理设置。',
    'The provider cannot be reached. Check your network and proxy settings.',
  ],
  coworkErrorServerError: ['服务商出现故障。请稍后再试。', 'The provider has a fault of its own. Try again later.'],
  coworkErrorTranscriptOversized: [
    '此任务的记录过长，无法继续。请新建任务，或从较早的消息处创建分支。',
    "This task's history is too long to go on. Start a new task, or fork it at an earlier message.",
  ],
  coworkErrorGatewayHeapOutOfMemory: [
    '智能体引擎内存不足，已停止。它会自动重启，请重新发送。',
    'The agent engine ran out of memory and stopped. It restarts by itself; send your message again.',
  ],
  coworkErrorMessageTooLarge: [
    '消息过大，无法发送。请减少文字或附件。',
    'The message is too large to send. Use less text or fewer attachments.',
  ],
  coworkErrorInputTooLong: [
    '内容超出了模型的上下文长度。请压缩上下文、新建任务，或换用上下文更长的模型。',
    "This is more than the model's context holds. Compact the context, start a new task, or choose a model with a larger one.",
  ],
  coworkErrorCouldNotProcessPdf: [
    '模型无法处理此 PDF。请换一个文件，或先把它转换为文字。',
    'The model could not process this PDF. Try another file, or convert it to text first.',
  ],
  coworkErrorModelNotFound: [
    '服务商没有此模型。请在设置中检查模型名称和服务商地址。',
    "The provider does not have this model. Check the model's name and the provider's address in the settings.",
  ],
  coworkGatewaySessionSyncTimeout: [
    '智能体引擎没有及时接受会话设置。请再试一次。',
    "The agent engine did not take the session's settings in time. Try again.",
  ],
  coworkErrorGatewayDisconnected: [
    '与智能体引擎的连接已断开。请重新发送消息。',
    'The connection to the agent engine was lost. Send your message again.',
  ],
  coworkErrorServiceRestart: [
    '智能体引擎已重启，任务因此中断。请重新发送消息。',
    'The agent engine restarted and interrupted the task. Send your message again.',
  ],
  coworkErrorGatewayDraining: [
    '智能体引擎正在重启。请稍等片刻再试。',
    'The agent engine is about to restart. Wait a moment and try again.',
  ],
  coworkErrorContentFiltered: [
    '服务商的内容审核拒绝了此请求。请修改内容后再试。',
    "The provider's content review refused this request. Change it and try again.",
  ],
  coworkErrorWebPage: [
    '收到的是网页，而不是模型的回答。请在设置中检查服务商地址，并确认当前网络无需登录。',
    "A web page came in place of the model's answer. Check the provider's address in the settings, and whether your network asks you to sign in.",
  ],
  coworkErrorUnknown: [
    '服务商返回了未知错误。请重试，或换一个模型。',
    'The provider reported an unknown error. Try again, or choose another model.',
  ],
  coworkErrorLinkLost: [
    '与主程序的连接中断，没有收到结果。请先看看是否已经完成，再重试。',
    'The link to the program broke off before it answered. See whether it was done before you try again.',
  ],
  coworkErrorDiskFull: [
    '磁盘已满，无法保存。请腾出空间后再试。',
    'The disk is full, so nothing can be saved. Free some space and try again.',
  ],
  coworkErrorDatabaseDamaged: [
    '数据库的一部分已损坏，无法完成此操作。请重新启动程序；如果开启了自动备份，数据库会从备份恢复。',
    'A part of the database is damaged, so this could not be done. Restart the program: with automatic backups on, the database is restored from the last one.',
  ],
  coworkErrorDiskReadOnly: [
    '磁盘为只读，无法保存。请检查磁盘及其权限后再试。',
    'The disk is read-only, so nothing can be saved. Check the disk and its permissions, then try again.',
  ],
  coworkErrorModelStreamEmptySseData: ['模型的回答中途断开。请再试一次。', "The model's answer broke off. Try again."],
  coworkErrorModelStreamOnlyEmptySseData: [
    '模型返回了空的回答。请重试，或换一个模型。',
    'The model sent an empty answer. Try again, or choose another model.',
  ],
} as const satisfies Record<string, readonly [chinese: string, english: string]>;

/**
 * Derived from the table, so adding an entry is enough to make its key usable, and removing or
 * renaming one makes the compiler report the rules and lookup tables that still name it. This
 * works because the table is checked with `satisfies`: a plain `Record<string, …>` annotation
 * would widen the key to any string. The same check demands exactly two texts for each key,
 * Chinese first and English second. The compiler cannot notice if the two are swapped, as both are
 * strings.
 */
export type CoworkErrorKey = keyof typeof coworkErrorTexts;
