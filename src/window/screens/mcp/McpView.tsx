/*
 * Frames the MCP page with its top bar and a scrolling area that holds McpManager.
 */
import { t } from '@window/services/i18n';
import { MainTopBar } from '../frame';
import { McpManager } from './McpManager';

export function McpView() {
  return (
    <div data-skin-management-page="true" className="flex min-h-0 flex-1 flex-col">
      <MainTopBar title={t('mcpServers')} />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <McpManager />
      </div>
    </div>
  );
}
