export * from './analytics';
export * from './importJson';
export * from './installedItems';
export { mergeMarketplaceRegistry } from './marketplace';
export { mcpService } from './mcpService';
export * from './registry';
