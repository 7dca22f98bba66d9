/*
 * Runs the changes that the page makes to servers and reports them as usage events. Most actions
 * describe themselves as a Step, which carryOut runs: success copies the service's servers into
 * the store, failure yields a text. carryOutOnPage puts that text into the shared error state and
 * returns a boolean instead. Saving and importing leave the error state alone and return the text,
 * so their callers have to show it.
 */
import type { McpServersAnswer } from '@shared/mcp/bridge';
import type { McpServerInput, McpServerRecord } from '@shared/mcp/records';
import { t } from '@window/services/i18n';
import {
  getFormAnalyticsParams,
  getRegistryAnalyticsParams,
  getServerAnalyticsParams,
  type InstalledMcpItem,
  type McpRegistryEntry,
  type McpRegistryGroup,
  mcpService,
  reportMcpAction,
} from '@window/services/mcp';
import type { TextKey } from '@window/texts';
import { useState } from 'react';
import { showServers } from './useServers';

export type McpTab = 'installed' | 'marketplace' | 'custom';
/**
 * Taken from the signature of reportMcpAction, so the two cannot drift apart.
 */
type Fields = Parameters<typeof reportMcpAction>[1];

interface Step {
  /** Names the action in the usage events. */
  action: string;
  /**
   * Defaults to the action with _failed added, so delete gives delete_failed.
   */
  errorCode?: string;
  fields: Fields;
  /**
   * Shown only if the answer brings no error text of its own.
   */
  failure: TextKey;
  /**
   * A function rather than a promise, so that the request starts inside carryOut, after the submit
   * event is reported.
   */
  run(): Promise<McpServersAnswer>;
}

/** Everything that the page changes. A failure shows in its error line. */
export function useActions(activeTab: McpTab, registry: readonly McpRegistryEntry[]) {
  const [error, setError] = useState<string>();
  const [connecting, setConnecting] = useState<string>();

  // Undefined for a server whose entry is not in the registry.
  const entryOf = ({ registryId }: McpServerRecord) => registry.find(({ id }) => id === registryId);
  const serverFields = (server: McpServerRecord) => getServerAnalyticsParams(server, entryOf(server));
  // A group can lack its registry entry. Its id then also serves as the name.
  const groupFields = ({ registryId, registryEntry }: McpRegistryGroup) =>
    registryEntry ? getRegistryAnalyticsParams(registryEntry) : { registryId, mcpName: registryId };
  const itemFields = (item: InstalledMcpItem) =>
    item.kind === 'server' ? serverFields(item.server) : groupFields(item);
  // The given fields are spread last, so they win over source and activeTab.
  const report = (actionType: string, fields: Fields = {}) =>
    reportMcpAction(actionType, { source: 'mcp_manager', activeTab, ...fields });

  /** Returns an error text if it failed. */
  const carryOut = async ({ action, errorCode = `${action}_failed`, fields, failure, run }: Step) => {
    const answer = await run();
    if (answer.success) {
      showServers();
      report(`${action}_success`, { ...fields, result: 'success' });
      return undefined;
    }
    report(`${action}_failed`, { ...fields, result: 'failed', errorCode });
    return answer.error || t(failure);
  };
  const carryOutOnPage = async (step: Step) => {
    const failure = await carryOut(step);
    // A success stores undefined here, which also clears an error left by an earlier action.
    setError(failure);
    return !failure;
  };

  return {
    error,
    clearError: () => setError(undefined),
    /** Id of the entry whose sign-in is open. */
    connecting,
    report,
    serverFields,

    toggle(item: InstalledMcpItem) {
      const servers = item.kind === 'server' ? [item.server] : item.servers;
      // One enabled server is enough to make this a switch-off. A group with one on and one off
      // gets false for both; only a group with none enabled gets true.
      const targetEnabled = !servers.some(({ enabled }) => enabled);
      const fields = { ...itemFields(item), targetEnabled };
      report('toggle_enabled', fields);
      return carryOutOnPage({
        action: 'toggle_enabled',
        errorCode: 'toggle_failed',
        fields,
        failure: 'mcpUpdateFailed',
        run: () =>
          item.kind === 'server'
            ? mcpService.setServerEnabled(item.id, targetEnabled)
            : mcpService.setRegistryEnabled(item.registryId, targetEnabled),
      });
    },

    retry(server: McpServerRecord) {
      // Clears the old error at once, so that it does not stay up while the retry runs.
      setError(undefined);
      const fields = serverFields(server);
      report('launch_retry_submit', fields);
      const run = () => mcpService.retryLaunchResolution(server.id);
      return carryOutOnPage({ action: 'launch_retry', fields, failure: 'mcpUpdateFailed', run });
    },

    askToDelete: (item: InstalledMcpItem) => report('delete_confirm_open', itemFields(item)),
    cancelDelete: (item: InstalledMcpItem) => report('delete_confirm_cancel', itemFields(item)),
    /** Returns whether it is gone. */
    remove(item: InstalledMcpItem) {
      setError(undefined);
      const run = () =>
        item.kind === 'server' ? mcpService.deleteServer(item.id) : mcpService.deleteByRegistryId(item.registryId);
      return carryOutOnPage({ action: 'delete', fields: itemFields(item), failure: 'mcpDeleteFailed', run });
    },

    async connect(entry: McpRegistryEntry) {
      setError(undefined);
      // Set before the request and reset once it is answered, whether it succeeded or failed,
      // because carryOutOnPage turns a failed answer into false.
      setConnecting(entry.id);
      const fields = getRegistryAnalyticsParams(entry);
      const run = () => mcpService.connectQichacha();
      await carryOutOnPage({ action: 'qichacha_connect', fields, failure: 'mcpQichachaConnectFailed', run });
      setConnecting(undefined);
    },

    /** Returns an error text if it failed. */
    save(input: McpServerInput, server?: McpServerRecord, entry?: McpRegistryEntry) {
      const action = server ? 'edit' : 'create';
      // Where both sides have a field of the same name, the value from the form wins.
      const fields = { ...(server && serverFields(server)), ...getFormAnalyticsParams(input, entry) };
      report(`${action}_submit`, fields);
      // Bypasses carryOutOnPage, so a failure leaves the page's error line untouched.
      return carryOut({
        action,
        fields,
        failure: server ? 'mcpUpdateFailed' : 'mcpCreateFailed',
        run: () => (server ? mcpService.updateServer(server.id, input) : mcpService.createServer(input)),
      });
    },

    /** Stops at the first server that cannot be added. Those before it stay. */
    async importJson(servers: McpServerInput[]) {
      const fields = { serverCount: servers.length };
      report('json_import_submit', fields);
      // One at a time, because each answer decides whether the next server is tried. An empty list
      // goes straight to the success event with a serverCount of 0.
      for (const server of servers) {
        const answer = await mcpService.createServer(server);
        // Runs after a failure too, and before the return, so the list shows the servers added so
        // far.
        showServers();
        if (answer.success) continue;
        report('json_import_failed', { ...fields, result: 'failed', errorCode: 'json_import_failed' });
        // Names the server, since the caller could not tell from the error alone where the import
        // stopped.
        return `${server.name}: ${answer.error || t('mcpCreateFailed')}`;
      }
      report('json_import_success', { ...fields, result: 'success' });
      return undefined;
    },
  };
}
