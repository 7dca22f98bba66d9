import type { Texts } from './form';

/** Using a model provider with an account instead of a key. */
export const signInTexts = {
  signInHint: [
    '用你的 {account} 账号使用这些模型，无需 API 密钥。',
    'Use these models with your {account} account. No API key is needed.',
  ],
  signInRegion: ['账号所在地区', 'Region of your account'],
  signInRegionChina: ['中国大陆', 'Mainland China'],
  signInRegionGlobal: ['其他地区', 'Elsewhere'],
  signInWith: ['使用 {account} 登录', 'Sign in with {account}'],
  signInInstead: ['改用 {account} 账号登录', 'Sign in with {account} instead'],
  useKeyInstead: ['改用 API 密钥', 'Use an API key instead'],

  signInPending: ['请在浏览器中完成登录', 'Complete the sign-in in your browser'],
  signInReopen: ['重新打开网页', 'Open the page again'],
  signInNoPage: [
    '没有打开网页？请复制网址，在这台电脑的浏览器中打开：',
    'No page has opened? Copy its address into a browser on this computer:',
  ],
  signInEnterCode: ['在打开的网页中输入这个代码：', 'Enter this code on the page that has opened:'],
  signInWaiting: ['正在等待你完成登录…', 'Waiting until you are done…'],

  signedIn: ['已登录 {account}', 'Signed in to {account}'],
  signedInAs: ['已登录 {account}：{name}', 'Signed in to {account} as {name}'],
  signOut: ['退出登录', 'Sign out'],
  signInEnded: ['登录已失效，请重新登录。', 'This sign-in is not valid any more. Sign in again.'],
  enableRequiresLogin: ['请先登录', 'Sign in first'],
  enableRequiresKeyOrLogin: ['请先设置 API 密钥或登录账号', 'Set up an API key or sign in first'],

  signInNotReached: [
    '无法连接登录服务，请检查网络后重试。',
    'The sign-in service could not be reached. Check your network and try again.',
  ],
  signInTimedOut: ['登录已超时，请重试。', 'The time for signing in is over. Try again.'],
  signInDenied: ['你在网页中拒绝了登录。', 'You have refused the sign-in on the page.'],
  signInForeign: [
    '收到的结果不属于这次登录，请重试。',
    'The answer that has arrived does not belong to this sign-in. Try again.',
  ],
  signInWithoutCopilot: [
    '这个 GitHub 账号没有有效的 Copilot 订阅。',
    'You do not have an active GitHub Copilot subscription.',
  ],
  signInPortTaken: [
    '端口 1455 已被占用。如果 Codex CLI 正在登录，请先完成或取消它。',
    'Port 1455 is already in use. If the Codex CLI is running its own login flow, finish or cancel it first.',
  ],
} satisfies Texts;
