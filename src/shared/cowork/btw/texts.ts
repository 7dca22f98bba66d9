/** What goes wrong with side questions, as `[chinese, english]`. */
export const coworkBtwTexts = {
  coworkBtwRequestRequired: ['请先输入旁问的内容。', 'Write your side question first.'],
  coworkBtwInvalidIdentifier: ['此旁问无效，请重新提问。', 'This side question is not valid. Ask it again.'],
  coworkBtwSingleLine: ['旁问只能写一行。', 'A side question has to fit on one line.'],
  coworkBtwSubmitFailed: ['旁问发送失败，请重试。', 'The side question could not be sent. Try again.'],
  coworkBtwAlreadyPending: [
    '上一个旁问还没有回答，请等它结束或先停止它。',
    'The last side question is still open. Wait for its answer, or stop it.',
  ],
  coworkBtwRunConflict: ['此旁问已经发送过，请重新提问。', 'This side question was sent before. Ask it again.'],
  coworkBtwSessionNotFound: ['任务 {sessionId} 已不存在。', 'The task {sessionId} is gone.'],
  coworkBtwInvalidResult: ['旁问的回答无法读取，请重新提问。', 'The answer could not be read. Ask again.'],
  coworkBtwTimeout: ['旁问等了太久没有回答，请重新提问。', 'No answer came in time. Ask again.'],
  coworkBtwFailed: ['旁问没有得到回答，请重新提问。', 'The question got no answer. Ask again.'],
  coworkBtwNoPending: ['没有可以停止的旁问。', 'There is no side question to stop.'],
  coworkBtwStopFailed: ['无法停止旁问，请重试。', 'The side question could not be stopped. Try again.'],
  coworkBtwDisconnected: [
    '智能体引擎中断，旁问没有得到回答。请重新提问。',
    'The agent engine was interrupted before it answered. Ask again.',
  ],
} as const;
