/*
 * Turns server records and registry entries into short display texts for the cards and the search.
 * The functions only read their arguments and the current language. Where there is nothing to say
 * they return an empty string, or undefined for the launch status.
 */
import { McpLaunchResolutionStatus, type McpServerRecord } from '@shared/mcp/records';
import { getLanguage, t } from '@window/services/i18n';
import type { McpRegistryEntry, McpRegistryGroup } from '@window/services/mcp';
import type { TextKey } from '@window/texts';

type Launch = Pick<McpServerRecord, 'transportType' | 'command' | 'args' | 'url'>;

/** How a server is reached, in a few words. */
export function getTransportSummary({ transportType, command, args = [], url }: Launch): string {
  if (transportType !== 'stdio') return url ?? '';
  // Shows the first argument and marks further ones: npx with "-y" and "my-server" becomes "npx -y
  // ...". Missing parts leave no extra spaces.
  return [command, args[0], args.length > 1 && '...'].filter(Boolean).join(' ');
}

export function getRegistryGroupSummary({ servers, registryEntry }: McpRegistryGroup): string {
  // A blank command in the entry counts as none, and the servers themselves are consulted instead.
  if (registryEntry?.command.trim()) {
    const { transportType, command, defaultArgs } = registryEntry;
    return transportType === 'stdio' ? getTransportSummary({ transportType, command, args: defaultArgs }) : command;
  }
  // The set merges equal summaries. Only one that all non-empty summaries share can speak for the
  // group; two different ones give an empty text.
  const summaries = new Set(servers.map(getTransportSummary).filter(Boolean));
  return summaries.size === 1 ? [...summaries][0]! : '';
}

const LAUNCH_LABELS: Record<string, TextKey> = {
  [McpLaunchResolutionStatus.Pending]: 'mcpLaunchPending',
  [McpLaunchResolutionStatus.Installing]: 'mcpLaunchInstalling',
  [McpLaunchResolutionStatus.Ready]: 'mcpLaunchReady',
  [McpLaunchResolutionStatus.Failed]: 'mcpLaunchFailed',
  [McpLaunchResolutionStatus.Unsupported]: 'mcpLaunchUnsupported',
};

/** Says how far the preparation of a server's package is. Undefined for servers that need none. */
export function getLaunchStatusLabel(server: McpServerRecord): string | undefined {
  const { transportType, command = '', launchResolution } = server;
  if (transportType !== 'stdio') return undefined;
  // Without a resolution only npx or npx.cmd counts as pending, in any case of letters. A plain
  // "node" gets no label.
  if (!launchResolution && !/^npx(\.cmd)?$/i.test(command.trim())) return undefined;
  // A status without an entry in the table gives undefined, not an error.
  const key = LAUNCH_LABELS[launchResolution?.status || McpLaunchResolutionStatus.Pending];
  return key && t(key);
}

export function describeEntry({ description_zh, description_en, descriptionKey }: McpRegistryEntry): string {
  // The description in the current language wins, then the translated key, then English, then
  // Chinese.
  const own = getLanguage() === 'zh' ? description_zh : description_en;
  return own || (descriptionKey ? t(descriptionKey) : description_en || description_zh || '');
}
