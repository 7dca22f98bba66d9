export { ModelSelectorGroup } from './groups';
export { ModelSelector, type ModelSelectorProps } from './ModelSelector';
