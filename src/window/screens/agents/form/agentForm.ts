import { DefaultAgentAvatarIcon } from '@shared/agents/avatars';
import type { CoworkAgent } from '@shared/cowork/records';
import { isSameJson } from '@shared/json';
import { type Model, toOpenClawModelRef } from '@window/services/models/model';

/** What the user edits of an agent. */
export interface AgentForm {
  name: string;
  description: string;
  systemPrompt: string;
  identity: string;
  /** The agent reads it in its `USER.md`. */
  userInfo: string;
  /** An avatar code, or the emoji of an earlier version. */
  icon: string;
  model: Model | null;
  workingDirectory: string;
  skillIds: string[];
  /** The agents that it may ask for help. */
  subagentAllowAgentIds: string[];
}

export const EMPTY_AGENT_FORM: AgentForm = {
  name: '',
  description: '',
  systemPrompt: '',
  identity: '',
  userInfo: '',
  icon: DefaultAgentAvatarIcon,
  model: null,
  workingDirectory: '',
  skillIds: [],
  subagentAllowAgentIds: [],
};

export const toModelRef = (model: Model | null) => (model ? toOpenClawModelRef(model) : '');

/** Returns the names of the fields that differ. A model is the same if its reference is. */
export function getChangedFields(form: AgentForm, baseline: AgentForm): (keyof AgentForm)[] {
  const fields = Object.keys(EMPTY_AGENT_FORM) as (keyof AgentForm)[];
  const comparable = (form: AgentForm) => ({ ...form, model: toModelRef(form.model) });
  return fields.filter(field => !isSameJson(comparable(form)[field], comparable(baseline)[field]));
}

/** The part of the form that is stored in the agent's record. */
export function toAgentFields(form: AgentForm) {
  const icon = form.icon.trim();
  return {
    name: form.name.trim(),
    description: form.description.trim(),
    systemPrompt: form.systemPrompt.trim(),
    identity: form.identity.trim(),
    model: toModelRef(form.model),
    workingDirectory: form.workingDirectory.trim(),
    // Without one the default agent keeps its own tile.
    ...(icon && { icon }),
    skillIds: form.skillIds,
    subagentAllowAgentIds: form.subagentAllowAgentIds,
  } satisfies Partial<CoworkAgent>;
}
