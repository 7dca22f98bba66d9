export { startServerModels } from './serverModels';
export { getAccountService, getKitStoreUrl, getServerApiBaseUrl, getSkillStoreUrl } from './session/endpoints';
export { startAccounts } from './start';
