/*
 * Describes the MCP page as a main view: one object ties its screen to a key, shortcut and sidebar
 * entry.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { ConnectorIcon } from '@window/widgets';
import type { MainView } from '../frame/mainView';
import { McpView } from './McpView';

export const mcp: MainView = {
  key: 'mcp',
  needs: 'mcpManagement',
  Screen: McpView,
  shortcut: ShortcutAction.OpenMcp,
  sidebar: { label: 'mcpServers', icon: <ConnectorIcon className="size-4" />, order: 40 },
};
