import { t } from '@window/services/i18n';
import type { Model } from '@window/services/models/model';
import type { ModelSelectorGroup } from './groups';

export interface ModelSelectorProps {
  /** The model to show; none where there is none at all. */
  value: Model | null;
  onChange(model: Model, choice: { group: ModelSelectorGroup }): void;
  /** Takes the list's place while no model is set up. */
  onSetUpModel(): void;
  disabled?: boolean;
}

export function ModelSelector({ value, onSetUpModel, disabled }: ModelSelectorProps) {
  return (
    <button type="button" disabled={disabled} onClick={onSetUpModel}>
      {value?.name ?? t('welcomeCustomModel')}
    </button>
  );
}
