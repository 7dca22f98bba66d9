export { getHiddenPluginIds, type HiddenPluginPlaces } from './hiddenPlugins';
export { startPlugins } from './start';
