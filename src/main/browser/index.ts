export { BrowserAnnotationAssetStore } from './screenshots/assetStore';
export { startBrowser } from './start';
