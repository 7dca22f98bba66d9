export { configService } from './configService';
export { CHINA_PROVIDERS, defaultConfig, getVisibleProviders } from './defaults';
