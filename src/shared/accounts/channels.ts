export const AuthIpcChannel = {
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

export const CodingPlanAccountIpc = {
  Configure: 'coding-plan-account:configure',
  GetAccount: 'coding-plan-account:getAccount',
  GetOverview: 'coding-plan-account:getOverview',
  Login: 'coding-plan-account:login',
  Logout: 'coding-plan-account:logout',
} as const;
