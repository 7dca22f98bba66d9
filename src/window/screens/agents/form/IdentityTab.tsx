/*
 * Lays out the fields that say who the agent is and what it works with: avatar, name, description,
 * model and folder. It keeps no state of its own. Values are read from form, and each edit goes
 * back as a change with a single key, which the form hook merges into the rest.
 */
import { t } from '@window/services/i18n';
import { Field, TextInput } from '@window/widgets';
import type { ReactNode } from 'react';
import { ModelSelector } from '../../models';
import { AgentAvatarPicker } from './AgentAvatarPicker';
import { AgentWorkingDirectoryField } from './AgentWorkingDirectoryField';
import type { AgentFormState } from './useAgentForm';

interface IdentityTabProps extends Pick<AgentFormState, 'form' | 'change'> {
  /**
   * Decided by the dialog: the name is blank, and it was either changed or submitted that way. It
   * also sets aria-invalid on the input, by which the dialog finds the field to focus, so the
   * attribute has to stay on the focusable element.
   */
  isNameMissing: boolean;
  /** Stands beside the name. */
  aside?: ReactNode;
  onSetUpModel(): void;
}

export function IdentityTab({ form, change, isNameMissing, aside, onSetUpModel }: IdentityTabProps) {
  return (
    <>
      <div className="flex items-start gap-3">
        <AgentAvatarPicker value={form.icon} onChange={icon => change({ icon })} />
        <div className="min-w-0 flex-1">
          <Field label={t('agentName')} error={isNameMissing && t('agentNameRequired')}>
            <TextInput
              data-autofocus
              aria-invalid={isNameMissing}
              value={form.name}
              placeholder={t('agentNamePlaceholder')}
              onChange={event => change({ name: event.target.value })}
            />
          </Field>
        </div>
        {aside && <div className="pt-[1.75rem]">{aside}</div>}
      </div>
      <Field label={t('agentDescription')}>
        <TextInput
          value={form.description}
          placeholder={t('agentDescriptionPlaceholder')}
          onChange={event => change({ description: event.target.value })}
        />
      </Field>
      <Field label={t('agentModel')}>
        <ModelSelector
          value={form.model}
          onChange={model => change({ model })}
          onSetUpModel={onSetUpModel}
          className="w-72 max-w-full border bg-surface [&>:last-child]:ml-auto"
        />
      </Field>
      <AgentWorkingDirectoryField
        value={form.workingDirectory}
        onChange={workingDirectory => change({ workingDirectory })}
      />
    </>
  );
}
