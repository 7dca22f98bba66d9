/*
 * Lists the models of one provider, with buttons to add, edit and delete them. It holds no state:
 * each button reports to the parent, which changes the data and passes a new array down. Below
 * each name stands a line of details that is put together from those properties of the model that
 * are set.
 */
import type { ProviderModel } from '@shared/app/appConfig';
import { t } from '@window/services/i18n';
import { Button, EditIcon, IconButton, ignoringDoubleClick } from '@window/widgets';
import { Plus, Trash2 } from 'lucide-react';
import type { RefObject } from 'react';
import { roundContextWindow } from './rules/contextWindow';

interface ModelListProps {
  models: ProviderModel[];
  /**
   * The parent owns this ref and moves the focus to the add button after a delete, when the
   * pressed delete button is gone together with its row.
   */
  addModelRef: RefObject<HTMLButtonElement | null>;
  onAddModel(): void;
  /**
   * Gets the whole model, as the editor fills its form from it. Deleting needs no more than the
   * id.
   */
  onEditModel(model: ProviderModel): void;
  /**
   * After a delete the next row moves up under the pointer, which is why this click goes through
   * ignoringDoubleClick and the edit click does not.
   */
  onDeleteModel(id: string): void;
}

export function ModelList({ models, addModelRef, onAddModel, onEditModel, onDeleteModel }: ModelListProps) {
  return (
    <div className="mt-6">
      <header className="mb-1 flex items-center justify-between">
        <h4 className="font-medium">{t('models')}</h4>
        <Button ref={addModelRef} look="quiet" size="small" icon={<Plus size={14} />} onClick={onAddModel}>
          {t('addModel')}
        </Button>
      </header>
      {models.length === 0 && <p className="py-2 text-text-muted">{t('noModelsYet')}</p>}
      <ul className="divide-y">
        {models.map(model => (
          <li key={model.id} className="flex items-center gap-1 py-1.5">
            <div className="min-w-0 flex-1">
              <div className="truncate">{model.name}</div>
              <div className="truncate text-small text-text-muted">{describe(model)}</div>
            </div>
            <IconButton
              label={t('editModelNamed', { name: model.name })}
              size="small"
              onClick={() => onEditModel(model)}
            >
              <EditIcon className="size-4" />
            </IconButton>
            <IconButton
              label={t('deleteModelNamed', { name: model.name })}
              size="small"
              onClick={ignoringDoubleClick(() => onDeleteModel(model.id))}
            >
              <Trash2 size={15} />
            </IconButton>
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * Each entry is either a text or something falsy that the filter drops before joining. A model
 * with id "m", name "M", no context window and image support gives "m · " and the image badge. One
 * whose id equals its name and that has nothing else set gives an empty string.
 */
function describe({ id, name, contextWindow, supportsImage, supportsThinking }: ProviderModel): string {
  return [
    id !== name && id,
    contextWindow && t('modelContext', { size: roundContextWindow(contextWindow) }),
    supportsImage && t('modelSupportsImageInputBadge'),
    supportsThinking && t('modelSupportsThinkingBadge'),
  ]
    .filter(Boolean)
    .join(' · ');
}
