/*
 * Turns the state of an agent form into the properties of an analytics event. describeFormAction
 * gives counts and flags, and adds the chosen model and skills from describeConfig when the caller
 * asks for them. Nothing is sent from here.
 */
import type { AnalyticsEvent } from '@window/services/analytics';
import { isServerModelIdentity } from '@window/services/models/model';
import { store } from '@window/state/store';
import type { AgentForm } from './agentForm';
import type { AgentDetailTab } from './useAgentForm';

export interface FormAction {
  form: AgentForm;
  tab: AgentDetailTab;
  isDirty: boolean;
  changedFields?: (keyof AgentForm)[];
  /** Also tells which model and skills were chosen. */
  includeConfigDetails?: boolean;
  result?: 'success' | 'failed';
}

/** What both forms report of themselves. Never the texts that the user wrote. */
export function describeFormAction(actionType: string, action: FormAction): Omit<AnalyticsEvent, 'action'> {
  // Without changedFields the count is 0 and the joined list is undefined instead of an empty
  // string. For ['name', 'icon'] they are 2 and "name,icon".
  const { form, tab, isDirty, changedFields = [], includeConfigDetails, result } = action;
  return {
    actionType,
    activeTab: tab,
    isDirty,
    changedFieldCount: changedFields.length,
    changedFields: changedFields.join(',') || undefined,
    skillCount: form.skillIds.length,
    imBindingCount: 0,
    hasModel: !!form.model,
    hasWorkingDirectory: !!form.workingDirectory.trim(),
    result,
    ...(includeConfigDetails && describeConfig(form)),
  };
}

function describeConfig({ model, skillIds }: AgentForm): Omit<AnalyticsEvent, 'action'> {
  // Ids that the store does not know drop out here. If three skills are chosen and one is gone,
  // skillCount is 3 but the lists name two.
  const skills = store.getState().skill.skills.filter(({ id }) => skillIds.includes(id));
  const builtInSkillCount = skills.filter(({ isBuiltIn }) => isBuiltIn).length;
  // Stays null without a model, and the spread below then adds no model properties.
  const isServerModel = model && isServerModelIdentity(model);
  return {
    ...(model && {
      modelId: model.id,
      modelName: model.name,
      modelSource: isServerModel ? 'package' : 'custom',
      providerKey: model.providerKey,
      provider: model.provider,
      selectorGroup: isServerModel ? 'server' : 'user',
    }),
    skillIds: skills.map(({ id }) => id).join(','),
    skillNames: skills.flatMap(({ name }) => name || []).join(','),
    builtInSkillCount,
    customSkillCount: skills.length - builtInSkillCount,
  };
}
