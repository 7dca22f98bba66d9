export * from './elementEdits';
export * from './geometry';
export { normalizeBrowserAnnotationBatches } from './normalize';
export { buildBrowserAnnotationPromptSection } from './promptSection';
export * from './protocol';
export * from './records';
