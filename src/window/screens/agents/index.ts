export { AgentCreateModal } from './AgentCreateModal';
export { AgentSettingsPanel } from './AgentSettingsPanel';
export { AgentAvatar } from './avatars/AgentAvatar';
export { DeleteAgentDialog } from './DeleteAgentDialog';
export { switchToAgent } from './switchToAgent';
