/*
 * Takes the user from an empty or template-filled form to a new agent that is selected. The modal
 * holds the form's state and shows one of two views over it, the template picker or the form
 * dialog. Submitting creates the agent, saves the text about the user to its workspace, switches
 * to it and closes, in that order, because the middle steps need the new id. The main steps are
 * also reported to analytics, along with the template in use.
 */
import { DefaultAgentAvatarIcon } from '@shared/agents/avatars';
import type { PresetAgentTemplate } from '@shared/cowork/records';
import { agentService } from '@window/services/agents';
import { reportAnalytics } from '@window/services/analytics';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { Button } from '@window/widgets';
import { LayoutTemplate } from 'lucide-react';
import { useEffect, useState } from 'react';
import { isUsableModel } from '../models';
import { AgentTemplatePickerContent, localizeTemplate } from './AgentTemplatePickerContent';
import { AgentFormDialog } from './form/AgentFormDialog';
import { type AgentForm, EMPTY_AGENT_FORM, toAgentFields } from './form/agentForm';
import { describeFormAction, type FormAction } from './form/reports';
import { AgentDetailTab, useAgentForm } from './form/useAgentForm';
import { switchToAgent } from './switchToAgent';

interface AgentCreateModalProps {
  /** Where it was opened from. */
  source: string;
  onClose(): void;
  onSetUpModel(): void;
}

interface TemplateSummary {
  id: string;
  name: string;
  skillCount: number;
}

/** Creates an agent, blank or from a template, and makes it the current one. */
export function AgentCreateModal({ source, onClose, onSetUpModel }: AgentCreateModalProps) {
  const state = useAgentForm(startForm);
  const { form, changedFields, change, tab, setTab } = state;
  // Undefined until the presets arrive, which the picker shows as loading. An empty list means
  // that there are none.
  const [templates, setTemplates] = useState<PresetAgentTemplate[]>();
  const [template, setTemplate] = useState<TemplateSummary>();
  const [isPickingTemplate, setIsPickingTemplate] = useState(false);
  const [isCreating, setIsCreating] = useState(false);

  const reportAgentCreateAction = (
    actionType: string,
    action: Partial<FormAction> & { errorCode?: string; template?: TemplateSummary } = {},
  ) => {
    console.debug(`[AgentCreateModal] reporting analytics action ${actionType}`);
    // The presence of the key counts, not its value, so a caller can also report an action as one
    // without a template.
    const applied = 'template' in action ? action.template : template;
    reportAnalytics({
      action: 'vudizizad_agent_create_action',
      source,
      ...describeFormAction(actionType, { form, tab, isDirty: false, ...action }),
      creationMode: applied ? 'template' : 'blank',
      templateId: applied?.id,
      templateName: applied?.name,
      templateSkillCount: applied?.skillCount,
      errorCode: action.errorCode,
    });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each opening
  useEffect(() => {
    reportAgentCreateAction('open');
    void agentService.getPresetTemplates().then(setTemplates);
  }, []);

  const handleApplyTemplate = (preset: PresetAgentTemplate) => {
    const { name, description, systemPrompt, identity } = localizeTemplate(preset);
    const skillIds = preset.skillIds ?? [];
    const filled = { name, description, systemPrompt, identity, skillIds };
    // A preset whose icon is absent or blank, such as '' or '  ', gets the default avatar.
    const icon = preset.icon?.trim() || DefaultAgentAvatarIcon;
    const summary = { id: preset.id, name, skillCount: skillIds.length };
    change({ ...filled, icon });
    setTemplate(summary);
    // The state set here is not visible before the next render, so the report is handed the filled
    // form, the tab and the template. Taken from the closure, they would describe the form as it
    // was before the choice.
    const shown = { form: { ...form, ...filled, icon }, tab: AgentDetailTab.Identity };
    reportAgentCreateAction('template_selected', { ...shown, isDirty: true, template: summary });
    setTab(AgentDetailTab.Identity);
    setIsPickingTemplate(false);
  };

  const startBlank = () => {
    const { name, description, systemPrompt, identity, skillIds, icon } = EMPTY_AGENT_FORM;
    // Clears only what a template fills in, and only if one was applied. Someone who types a name,
    // opens the picker and then chooses a blank agent keeps that name. The text about the user,
    // the model and the folder stay in either case.
    if (template) change({ name, description, systemPrompt, identity, skillIds, icon });
    setTemplate(undefined);
    setIsPickingTemplate(false);
  };

  const handleCreate = async () => {
    const details = { changedFields, includeConfigDetails: true, isDirty: changedFields.length > 0 };
    const fail = (errorCode: string) => {
      reportAgentCreateAction('create_failed', { ...details, result: 'failed', errorCode });
      showErrorToast(t('agentCreateFailed'));
    };
    reportAgentCreateAction('create_submit', details);
    setIsCreating(true);
    try {
      const agent = await agentService.createAgent(toAgentFields(form));
      if (!agent) return fail('create_agent_failed');
      // The agent exists by now, so a failed write only shows a toast and the modal still goes on
      // to select the agent and close. If it stayed open, another submit would create a second
      // agent.
      if (form.userInfo && !(await coworkService.writeBootstrapFile('USER.md', form.userInfo, { agentId: agent.id }))) {
        console.warn(`[AgentCreateModal] failed to save USER.md for agent ${agent.id}`);
        showErrorToast(t('agentSaveFailed'));
      }
      await switchToAgent(agent.id);
      reportAgentCreateAction('create_success', { ...details, isDirty: false, result: 'success' });
      onClose();
      // The first thing to do with a new agent is to give it a task.
      setTimeout(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false }));
    } catch (error) {
      console.error('[AgentCreateModal] failed to create an agent:', error);
      fail('unknown');
    } finally {
      // Also runs after the early return above, so a failed attempt does not leave the dialog in
      // its saving state.
      setIsCreating(false);
    }
  };

  // The form's state lives in this component and not in either view, so typed text survives a
  // visit to the picker. All hooks must stay above this return, or their order would differ
  // between renders.
  if (isPickingTemplate) {
    return (
      <AgentTemplatePickerContent
        presets={templates ?? []}
        loading={!templates}
        onClose={() => setIsPickingTemplate(false)}
        onNew={startBlank}
        onSelect={handleApplyTemplate}
      />
    );
  }
  return (
    <AgentFormDialog
      title={t('createNewAgent')}
      state={state}
      isSaving={isCreating}
      submitLabel={t('agentCreate')}
      onSubmit={handleCreate}
      onAskToDiscard={() => reportAgentCreateAction('discard_confirm_open', { changedFields, isDirty: true })}
      onClose={isDiscarding => {
        if (!isDiscarding) reportAgentCreateAction('close');
        onClose();
      }}
      onSetUpModel={onSetUpModel}
      nameAside={
        <Button icon={<LayoutTemplate size={15} />} onClick={() => setIsPickingTemplate(true)}>
          {t('agentFromTemplate')}
        </Button>
      }
    />
  );
}

/** A new agent begins with the default model, in the folder of the agent that is on screen. */
function startForm(): AgentForm {
  // Reads the store at the moment of the call, without subscribing to it. The current agent's
  // folder wins if trimming leaves anything of it: with '  ' there and '/work' in the
  // configuration, the form starts with '/work'.
  const { agent, cowork, model } = store.getState();
  const current = agent.agents.find(({ id }) => id === agent.currentAgentId);
  return {
    ...EMPTY_AGENT_FORM,
    model: isUsableModel(model.defaultSelectedModel) ? model.defaultSelectedModel : null,
    workingDirectory: current?.workingDirectory.trim() || cowork.config.workingDirectory || '',
  };
}
