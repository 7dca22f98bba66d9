/**
 * Describes an agent and derives from that record what a caller may send to create or change one.
 * Both requests build on one shared pick of settings, so a changed field type carries over to
 * them. A field added to the record reaches a request only once a pick lists it.
 */
export interface CoworkAgent {
  id: string;
  name: string;
  description: string;
  systemPrompt: string;
  identity: string;
  /** `<provider>/<model>`, or empty for the default model. */
  model: string;
  /** Empty for the working directory from the settings. */
  workingDirectory: string;
  icon: string;
  skillIds: string[];
  subagentAllowAgentIds: string[];
  enabled: boolean;
  pinned: boolean;
  isDefault: boolean;
  pinOrder: number | null;
  sortOrder: number | null;
  source: 'custom' | 'preset';
  presetId: string;
  createdAt: number;
  updatedAt: number;
}

type AgentSettings = Pick<
  CoworkAgent,
  | 'name'
  | 'description'
  | 'systemPrompt'
  | 'identity'
  | 'model'
  | 'workingDirectory'
  | 'icon'
  | 'skillIds'
  | 'subagentAllowAgentIds'
>;

/**
 * The intersection keeps `name` required, although the partial settings also list it as optional.
 */
export type CreateAgentRequest = Pick<CoworkAgent, 'name'> &
  Partial<AgentSettings & Pick<CoworkAgent, 'id' | 'source' | 'presetId'>>;

export type UpdateAgentRequest = Partial<AgentSettings & Pick<CoworkAgent, 'enabled' | 'pinned' | 'sortOrder'>>;

/**
 * Besides `id`, `icon` and `skillIds`, every field has a required twin ending in `En`.
 */
export interface PresetAgentTemplate {
  id: string;
  name: string;
  nameEn: string;
  description: string;
  descriptionEn: string;
  identity: string;
  identityEn: string;
  systemPrompt: string;
  systemPromptEn: string;
  icon: string;
  skillIds: string[];
}
