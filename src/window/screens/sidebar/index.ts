export { getAgentType } from './analytics';
export { useSidebarLayout } from './layout';
export { NavigationItem, Sidebar } from './Sidebar';
export { handleSelectSession } from './selectSession';
export { formatAgentTaskRelativeTime } from './tree/relativeTime';
export { RunningIcon } from './tree/TaskIndicator';
