export { useSidebarLayout } from './layout';
export { Sidebar } from './Sidebar';
export { handleSelectSession } from './selectSession';
