/*
 * Loads one agent into the agent form and saves the changes back. An agent's texts are split
 * between its record and files in its workspace: the default agent has three fields in files, the
 * others only the text about the user. Loading merges both sources into one form. Saving updates
 * the record first and then writes the files whose fields were changed. An agent found to be gone
 * at either point ends the panel with a toast and a fresh list of agents.
 */
import { AgentLegacyIdentityCleanupStatus } from '@shared/agents/constants';
import type { CoworkAgent } from '@shared/cowork/records';
import { agentService } from '@window/services/agents';
import { getAgentDisplayName, isDefaultAgentId } from '@window/services/agents/identity';
import { reportAnalytics } from '@window/services/analytics';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { resolveOpenClawModelRef } from '@window/services/models/modelRef';
import { showErrorToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { Button } from '@window/widgets';
import { Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { isUsableModel } from '../models';
import { AgentFormDialog } from './form/AgentFormDialog';
import { type AgentForm, EMPTY_AGENT_FORM, toAgentFields } from './form/agentForm';
import { describeFormAction, type FormAction } from './form/reports';
import { useAgentForm } from './form/useAgentForm';

const AGENT_SETTINGS_ANALYTICS_SOURCE = 'agent_menu';

/** Files of the workspace that hold a field's text. The default agent has all its instructions in files. */
const USER_FILE = { userInfo: 'USER.md' } as const;
/**
 * The keys must be names of form fields, because loading merges them into the form and saving uses
 * them to index it. The cast in handleSave keeps the compiler from noticing a misspelled one.
 */
const DEFAULT_AGENT_FILES = { identity: 'IDENTITY.md', systemPrompt: 'SOUL.md', ...USER_FILE } as const;

interface AgentSettingsPanelProps {
  agentId: string;
  onClose(): void;
  onDelete(): void;
  onSetUpModel(): void;
}

/** Edits an existing agent. For another agent the panel is built anew. */
export function AgentSettingsPanel({ agentId, onClose, onDelete, onSetUpModel }: AgentSettingsPanelProps) {
  const state = useAgentForm(EMPTY_AGENT_FORM);
  const { form, changedFields, tab, load } = state;
  const [agent, setAgent] = useState<CoworkAgent>();
  const [isSaving, setIsSaving] = useState(false);
  const isDefault = isDefaultAgentId(agentId);

  const reportAgentSettingsAction = (actionType: string, action: Partial<FormAction> = {}) => {
    console.debug(`[AgentSettingsPanel] reporting analytics action ${actionType}`);
    reportAnalytics({
      action: 'vudizizad_agent_settings_action',
      source: AGENT_SETTINGS_ANALYTICS_SOURCE,
      agentType: isDefault ? 'main' : 'custom',
      ...describeFormAction(actionType, { form, tab, isDirty: false, ...action }),
    });
  };

  /** It was deleted meanwhile, in another window for instance. */
  const leave = () => {
    showErrorToast(t('agentGone'));
    void agentService.loadAgents();
    onClose();
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each agent
  useEffect(() => {
    // Turned off when the panel goes away or gets another agent, so a slow answer can neither fill
    // the form with the wrong agent nor raise the toast afterwards.
    let isCurrent = true;
    void loadAgent(agentId).then(loaded => {
      if (!isCurrent) return;
      if (!loaded) return leave();
      setAgent(loaded.agent);
      load(loaded.form);
    });
    return () => {
      isCurrent = false;
    };
  }, [agentId]);

  const handleSave = async () => {
    const details = { changedFields, includeConfigDetails: true, isDirty: changedFields.length > 0 };
    const fail = () => {
      reportAgentSettingsAction('save_failed', { ...details, result: 'failed' });
      showErrorToast(t('agentSaveFailed'));
    };
    reportAgentSettingsAction('save_submit', details);
    setIsSaving(true);
    try {
      if (!(await agentService.updateAgent(agentId, toAgentFields(form)))) {
        // The falsy result does not say why the update failed, so the agent is looked up again.
        // Null means that it is gone and the panel leaves; otherwise the save has failed and the
        // form stays open for another try.
        return (await window.desktopBridge.agents.get(agentId)) === null ? leave() : fail();
      }
      // Files whose text was not changed are left alone: one that could not be read would be lost.
      const files = Object.entries(isDefault ? DEFAULT_AGENT_FILES : USER_FILE) as [keyof AgentForm, string][];
      // If the name and the identity of the default agent were changed, only IDENTITY.md is
      // written, since the name has no file.
      const written = await Promise.all(
        files
          .filter(([field]) => changedFields.includes(field))
          .map(([field, file]) => coworkService.writeBootstrapFile(file, form[field] as string, { agentId })),
      );
      // A single failed write makes the whole save count as failed, although the record is already
      // stored. The panel stays open, and saving again repeats the update and the writes from the
      // same form.
      if (written.includes(false)) return fail();
      // Comes after the check of the writes, so the old copy of the identity is not touched unless
      // the new one has been stored.
      if (changedFields.includes('identity')) await cleanUpLegacyIdentity(agentId);
      reportAgentSettingsAction('save_success', { ...details, result: 'success' });
      onClose();
    } catch (error) {
      console.error('[AgentSettingsPanel] failed to save an agent:', error);
      fail();
    } finally {
      setIsSaving(false);
    }
  };

  // An empty form would invite the user to fill it.
  if (!agent) return null;
  return (
    <AgentFormDialog
      title={getAgentDisplayName(agent)}
      state={state}
      agentId={agentId}
      isSaving={isSaving}
      submitLabel={t('save')}
      onSubmit={handleSave}
      onAskToDiscard={() => reportAgentSettingsAction('discard_confirm_open', { changedFields, isDirty: true })}
      onClose={isDiscarding => {
        if (!isDiscarding) reportAgentSettingsAction('close');
        onClose();
      }}
      onSetUpModel={onSetUpModel}
      footerAside={
        !isDefault && (
          <Button look="quiet" icon={<Trash2 size={15} />} onClick={onDelete}>
            {t('agentDelete')}
          </Button>
        )
      }
    />
  );
}

/** Returns nothing if the agent does not exist. */
async function loadAgent(agentId: string): Promise<{ agent: CoworkAgent; form: AgentForm } | undefined> {
  const agent = await window.desktopBridge.agents.get(agentId).catch(() => undefined);
  if (!agent) return undefined;
  const files = isDefaultAgentId(agentId) ? DEFAULT_AGENT_FILES : USER_FILE;
  // A file that can't be read becomes an empty text, so the rest of the agent can still be edited.
  // The filter on changed fields in handleSave then keeps that file from being overwritten.
  const texts = await Promise.all(
    Object.entries(files).map(async ([field, file]) => [
      field,
      await coworkService.readBootstrapFile(file, { agentId }).catch(() => ''),
    ]),
  );
  const { availableModels, defaultSelectedModel } = store.getState().model;
  // A model reference that resolves to nothing is replaced by the default model. Whichever it is,
  // the form gets null if that model isn't usable.
  const model = resolveOpenClawModelRef(agent.model ?? '', availableModels) ?? defaultSelectedModel;
  const { name, description, systemPrompt, identity, icon } = agent;
  // The order of the spreads matters: the file texts come last and win over the record. If the
  // default agent's record has an empty systemPrompt and SOUL.md holds 'Be brief.', the form shows
  // 'Be brief.'.
  const form: AgentForm = {
    ...EMPTY_AGENT_FORM,
    ...{ name, description, systemPrompt, identity, icon },
    model: isUsableModel(model) ? model : null,
    workingDirectory: agent.workingDirectory ?? '',
    skillIds: agent.skillIds ?? [],
    subagentAllowAgentIds: agent.subagentAllowAgentIds ?? [],
    ...Object.fromEntries(texts),
  };
  return { agent, form };
}

/** Earlier versions also wrote the identity into another file. The user need not know how its removal goes. */
async function cleanUpLegacyIdentity(agentId: string): Promise<void> {
  // The new identity is already saved here, so a failed status is only logged and the save still
  // counts as a success.
  const result = await agentService.cleanupLegacyIdentityBlock(agentId);
  if (result.status !== AgentLegacyIdentityCleanupStatus.Failed) return;
  console.warn('[AgentSettingsPanel] failed to clean legacy AGENTS.md identity block:', result.error);
}
