/*
 * Stands between the requests about agents and the store: it trims directories and models, fills
 * in the default model and turns presets into agents. Reads, reordering and deletion go straight
 * to the store, and the manager keeps no copy of the agents. A preset is first put into the
 * program's language and then created with its own id as both agent id and `presetId`, by which it
 * is later recognised as installed.
 */
import { getLanguage } from '@main/ground/i18n';
import type { CoworkAgent, CreateAgentRequest, PresetAgentTemplate, UpdateAgentRequest } from '@shared/cowork/records';
import type { CoworkStore } from '../store/coworkStore';
import { PRESET_AGENTS } from './presetAgents';

/** Manages the user's agents and the presets that can be added. */
export class AgentManager {
  constructor(private readonly store: CoworkStore) {}

  listAgents(): CoworkAgent[] {
    return this.store.listAgents();
  }

  getAgent(agentId: string): CoworkAgent | null {
    return this.store.getAgent(agentId);
  }

  getDefaultAgent(): CoworkAgent | undefined {
    const agents = this.listAgents();
    // Without a marked default the first agent in the store's order serves; with no agents the
    // result is `undefined`.
    return agents.find(agent => agent.isDefault) ?? agents[0];
  }

  createAgent(request: CreateAgentRequest, defaultModel: string): CoworkAgent {
    // Both models are trimmed before `||`, as a text of spaces would otherwise count as a choice:
    // `' '` with the default `' p/default '` gives `p/default`.
    return this.store.createAgent({
      ...request,
      model: trimmed(request.model) || trimmed(defaultModel),
      workingDirectory: trimmed(request.workingDirectory),
    });
  }

  updateAgent(agentId: string, updates: UpdateAgentRequest): CoworkAgent | null {
    // An absent directory must stay absent: `trimmed(undefined)` is an empty text and would be
    // passed on as a new value.
    if (updates.workingDirectory === undefined) return this.store.updateAgent(agentId, updates);
    return this.store.updateAgent(agentId, { ...updates, workingDirectory: trimmed(updates.workingDirectory) });
  }

  reorderAgents(agentIds: string[]): CoworkAgent[] {
    return this.store.reorderAgents(agentIds);
  }

  deleteAgent(agentId: string): boolean {
    return this.store.deleteAgent(agentId);
  }

  /** Returns the presets that are not installed. */
  getPresetAgents(): PresetAgentTemplate[] {
    // Agents of another source put `false` into the set, which equals no preset id.
    const installed = new Set(this.listAgents().map(agent => agent.source === 'preset' && agent.presetId));
    return PRESET_AGENTS.filter(preset => !installed.has(preset.id));
  }

  getAllPresetAgents(): PresetAgentTemplate[] {
    return PRESET_AGENTS;
  }

  addPresetAgent(presetId: string, defaultModel: string): CoworkAgent | null {
    const preset = PRESET_AGENTS.find(({ id }) => id === presetId);
    if (!preset) return null;
    // The preset's id is also the agent's id, so an agent that already has it is returned
    // unchanged, model included, instead of being created twice.
    return (
      this.getAgent(preset.id) ??
      this.store.createAgent({ ...presetToCreateRequest(preset), model: trimmed(defaultModel), workingDirectory: '' })
    );
  }
}

/** Returns the preset in the current language. Missing English texts are replaced by the Chinese ones. */
export function presetToCreateRequest(preset: PresetAgentTemplate): CreateAgentRequest {
  const english = getLanguage() === 'en';
  // `||` also replaces an empty English text, where `??` would keep it.
  const choose = (field: 'name' | 'description' | 'identity' | 'systemPrompt') =>
    (english && preset[`${field}En`]) || preset[field];
  return {
    id: preset.id,
    presetId: preset.id,
    source: 'preset',
    icon: preset.icon,
    skillIds: preset.skillIds,
    name: choose('name'),
    description: choose('description'),
    identity: choose('identity'),
    systemPrompt: choose('systemPrompt'),
  };
}

// Other types are passed on, because the store reports the field's name.
function trimmed(value: string | undefined): string {
  return typeof value === 'string' ? value.trim() : (value ?? '');
}
