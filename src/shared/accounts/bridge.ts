import { event, keyedEvent, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import { CodingPlanAccountIpc } from '../codingPlanAccount/constants';
import type {
  CodingPlanAccount,
  CodingPlanAccountResult,
  CodingPlanConfiguration,
  CodingPlanSnapshot,
} from '../codingPlanAccount/records';
import type { AuthLifecycleEvent, AuthQuota, AuthUser, AuthUserResult } from './session';

const AuthIpcChannel = {
  Callback: 'auth:callback',
  ClaimCreditsFinalReward: 'auth:claimCreditsFinalReward',
  Exchange: 'auth:exchange',
  GetAccessToken: 'auth:getAccessToken',
  GetActiveClientBanner: 'auth:getActiveClientBanner',
  GetActiveClientBanners: 'auth:getActiveClientBanners',
  GetModels: 'auth:getModels',
  GetPricingCatalog: 'auth:getPricingCatalog',
  GetProfileSummary: 'auth:getProfileSummary',
  GetPendingCallback: 'auth:getPendingCallback',
  GetQuota: 'auth:getQuota',
  GetUser: 'auth:getUser',
  LifecycleEvent: 'auth:lifecycleEvent',
  Login: 'auth:login',
  Logout: 'auth:logout',
  QuotaChanged: 'auth:quotaChanged',
  RefreshToken: 'auth:refreshToken',
  SessionChanged: 'auth:sessionChanged',
} as const;

type Answer = IpcResult<Record<string, unknown>>;

export interface ApiRequestOptions {
  url: string;
  method: string;
  headers: Record<string, string>;
  body?: string;
  /** Entry of the secure credential store that holds the key. */
  credentialRef?: string;
}

export interface ApiFetchResponse {
  ok: boolean;
  /** 0 when no answer came. */
  status: number;
  statusText: string;
  headers: Record<string, string>;
  /** Parsed for JSON answers, else text. */
  data: unknown;
  error?: string;
}

export type ApiStreamResponse = Pick<ApiFetchResponse, 'ok' | 'status' | 'statusText' | 'error'>;

export const auth = {
  login: request<[loginUrl: string], Answer, [{ loginUrl: string }]>(AuthIpcChannel.Login, {
    web: true,
    send: loginUrl => [{ loginUrl }],
  }),
  exchange: request<[code: string], IpcResult<{ user: AuthUser; quota: AuthQuota }>, [{ code: string }]>(
    AuthIpcChannel.Exchange,
    { web: true, send: code => [{ code }] },
  ),
  getUser: request<[], AuthUserResult>(AuthIpcChannel.GetUser, { web: true }),
  getQuota: request<[], IpcResult<{ quota: AuthQuota }>>(AuthIpcChannel.GetQuota, { web: true }),
  logout: request<[], Answer>(AuthIpcChannel.Logout, { web: true }),
  getAccessToken: request<[], string | null>(AuthIpcChannel.GetAccessToken),
  getModels: request<[], IpcResult<{ models: unknown[] }>>(AuthIpcChannel.GetModels, { web: true }),
  getPricingCatalog: request<[], IpcResult<{ textModels: unknown[] }>>(AuthIpcChannel.GetPricingCatalog, {
    web: true,
  }),
  getProfileSummary: request<[], IpcResult<{ data: unknown }>>(AuthIpcChannel.GetProfileSummary, { web: true }),
  getActiveClientBanners: request<[], IpcResult<{ data: unknown[] }>>(AuthIpcChannel.GetActiveClientBanners, {
    web: true,
  }),
  getPendingCallback: request<[], string | null>(AuthIpcChannel.GetPendingCallback, { web: 'null' }),
  claimCreditsFinalReward: request<[campaignCode: string], IpcResult<{ data: unknown }>, [{ campaignCode: string }]>(
    AuthIpcChannel.ClaimCreditsFinalReward,
    { web: true, send: campaignCode => [{ campaignCode }] },
  ),
  onCallback: event<{ code: string }>(AuthIpcChannel.Callback),
  onLifecycleEvent: event<AuthLifecycleEvent>(AuthIpcChannel.LifecycleEvent),
  onQuotaChanged: event(AuthIpcChannel.QuotaChanged, { web: true }),
  onSessionChanged: event<{ status: string; reason: string }>(AuthIpcChannel.SessionChanged, { web: true }),
};

/** Requests to model providers, made by the main process: a page could not reach them. */
export const api = {
  fetch: request<[options: ApiRequestOptions], ApiFetchResponse>('api:fetch', { web: true }),
  /** Resolves when the headers have arrived. The body follows in events with the same id. */
  stream: request<[options: ApiRequestOptions & { requestId: string }], ApiStreamResponse>('api:stream'),
  cancelStream: request<[requestId: string], boolean>('api:stream:cancel'),
  onStreamData: keyedEvent<string>(requestId => `api:stream:${requestId}:data`),
  onStreamDone: keyedEvent(requestId => `api:stream:${requestId}:done`),
  onStreamError: keyedEvent<string>(requestId => `api:stream:${requestId}:error`),
  onStreamAbort: keyedEvent(requestId => `api:stream:${requestId}:abort`),
};

export const codingPlan = {
  /** Stores the key that has this id, and returns the name under which requests can use it. */
  configure: request<[tokenId: number], CodingPlanAccountResult<CodingPlanConfiguration>>(
    CodingPlanAccountIpc.Configure,
  ),
  getAccount: request<[], CodingPlanAccountResult<CodingPlanAccount | null>>(CodingPlanAccountIpc.GetAccount),
  getOverview: request<[], CodingPlanAccountResult<CodingPlanSnapshot>>(CodingPlanAccountIpc.GetOverview),
  login: request<[email: string, password: string], CodingPlanAccountResult<CodingPlanAccount>>(
    CodingPlanAccountIpc.Login,
  ),
  logout: request<[], CodingPlanAccountResult<null>>(CodingPlanAccountIpc.Logout),
};

/** The token that the model requests are sent with. */
export interface CopilotToken {
  token: string;
  baseUrl: string;
}

export const githubCopilot = {
  requestDeviceCode: request<
    [],
    { userCode: string; verificationUri: string; deviceCode: string; interval: number; expiresIn: number }
  >('github-copilot:request-device-code'),
  /** Resolves when the user has entered the code, or it has expired. */
  pollForToken: request<
    [deviceCode: string, interval: number, expiresIn: number],
    IpcResult<CopilotToken & { githubUser: string }>,
    [{ deviceCode: string; interval: number; expiresIn: number }]
  >('github-copilot:poll-for-token', {
    send: (deviceCode, interval, expiresIn) => [{ deviceCode, interval, expiresIn }],
  }),
  cancel: request<[]>('github-copilot:cancel'),
  /** Without a name while GitHub can't be asked for it. */
  status: request<[], { loggedIn: boolean; githubUser?: string }>('github-copilot:status'),
  refreshToken: request<[], IpcResult<CopilotToken>>('github-copilot:refresh-token'),
  signOut: request<[]>('github-copilot:sign-out'),
  onTokenUpdated: event<CopilotToken>('github-copilot:token-updated'),
};

interface ChatGptAccount {
  email: string | null;
  accountId: string | null;
  expiresAt: number;
}

/** Signing in to OpenAI with a ChatGPT account. */
export const openaiCodexOAuth = {
  /** Resolves when the user is back from the browser. */
  start: request<[], IpcResult<ChatGptAccount>>('openai-codex-oauth:start'),
  cancel: request<[]>('openai-codex-oauth:cancel'),
  status: request<[], { loggedIn: false } | ({ loggedIn: true } & ChatGptAccount)>('openai-codex-oauth:status'),
  logout: request<[]>('openai-codex-oauth:logout'),
  /** Brings the address of the page that opens in the browser, for a user whose browser does not open. */
  onLoginPage: event<string>('openai-codex-oauth:login-page'),
};

export interface XaiDeviceCodeInfo {
  userCode: string;
  verificationUri: string;
  /** The address that contains the code already. */
  verificationUriComplete?: string;
  expiresInMs: number;
}

export type XaiOAuthStatus =
  { loggedIn: false } | { loggedIn: true; email?: string; displayName?: string; expiresAt?: number };

export const xaiOAuth = {
  /** Resolves when the user is back from the browser, or has entered the code of `onDeviceCode`. */
  start: request<[], IpcResult<{ email: string | null; flow: 'browser' | 'device-code' }>>('xai-oauth:start'),
  cancel: request<[]>('xai-oauth:cancel'),
  status: request<[], XaiOAuthStatus>('xai-oauth:status'),
  logout: request<[]>('xai-oauth:logout'),
  onDeviceCode: event<XaiDeviceCodeInfo>('xai-oauth:device-code'),
  onLoginPage: event<string>('xai-oauth:login-page'),
};
