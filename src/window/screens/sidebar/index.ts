export { AgentAvatar } from './avatars/AgentAvatar';
export { useSidebarLayout } from './layout';
export { NavigationItem, Sidebar } from './Sidebar';
export { handleSelectSession } from './selectSession';
export { switchToAgent } from './tree/agentActions';
