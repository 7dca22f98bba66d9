/*
 * Shows the preset templates in a dialog and hands the chosen one, or the wish for a blank agent,
 * back through callbacks. It fetches nothing and keeps no state. The list here and the form filled
 * from it both take their texts from localizeTemplate, so the name that is pressed is the name the
 * new agent starts with.
 */
import type { PresetAgentTemplate } from '@shared/cowork/records';
import { i18nService, t } from '@window/services/i18n';
import { Button, Dialog } from '@window/widgets';
import { AgentAvatarIcon } from './avatars/AgentAvatar';
import { AGENT_DIALOG_SIZE } from './form/AgentFormDialog';

interface AgentTemplatePickerContentProps {
  presets: PresetAgentTemplate[];
  /**
   * Matters only while there are no presets, where it decides between the loading text and the
   * notice that the list is empty.
   */
  loading: boolean;
  onClose(): void;
  onNew(): void;
  onSelect(template: PresetAgentTemplate): void;
}

export function AgentTemplatePickerContent(props: AgentTemplatePickerContentProps) {
  const { presets, loading, onClose, onNew, onSelect } = props;
  return (
    <Dialog
      title={t('agentTemplateTitle')}
      onClose={onClose}
      className={AGENT_DIALOG_SIZE}
      actions={<Button onClick={onNew}>{t('agentTemplateNew')}</Button>}
    >
      {presets.length === 0 && (
        <p className="py-10 text-center text-text-muted">{t(loading ? 'loading' : 'agentTemplateEmpty')}</p>
      )}
      <div className="grid gap-3 pt-1 sm:grid-cols-2">
        {presets.map((template, index) => {
          const { name, description } = localizeTemplate(template);
          return (
            <button
              key={template.id}
              type="button"
              data-autofocus={index === 0}
              onClick={() => onSelect(template)}
              className="flex items-start gap-3 rounded-lg border p-3 text-left transition-colors hover:bg-surface-hover"
            >
              <AgentAvatarIcon value={template.icon} className="size-10 bg-surface-hover" />
              <span className="min-w-0">
                <span className="block truncate font-medium">{name}</span>
                <span className="line-clamp-3 text-small text-text-secondary">{description}</span>
              </span>
            </button>
          );
        })}
      </div>
    </Dialog>
  );
}

/** Its texts in the window's language. Missing English ones are replaced by the others. */
export function localizeTemplate(template: PresetAgentTemplate) {
  const isEnglish = i18nService.getLanguage() === 'en';
  // Each text falls back on its own, so the languages can mix: with nameEn 'Cook', no
  // descriptionEn and the description '做菜', an English window shows 'Cook' above '做菜'. An empty
  // English text counts as absent.
  return {
    name: (isEnglish && template.nameEn) || template.name,
    description: (isEnglish && template.descriptionEn) || template.description,
    identity: (isEnglish && template.identityEn) || template.identity,
    systemPrompt: (isEnglish && template.systemPromptEn) || template.systemPrompt,
  };
}
