export * from './diagnostic';
export { normalizeBrowserHostnameList, normalizeBrowserHostnamePolicyList } from './hostnames';
export { normalizeBrowserCdpUrl, normalizeBrowserStringList, normalizeBrowserWebAccessConfig } from './normalize';
export * from './webAccess';
