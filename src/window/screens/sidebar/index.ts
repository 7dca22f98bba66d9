export { useSidebarLayout } from './layout';
export { NavigationItem, Sidebar } from './Sidebar';
export { handleSelectSession } from './selectSession';
