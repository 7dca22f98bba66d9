/*
 * Draws the cards for installed servers, for groups of servers from one registry entry, and for
 * catalogue entries. ItemCard picks the single or the group form by the item's kind, and both fill
 * the same InstalledCard frame. The cards hold no state of their own: clicks go to the caller's
 * callbacks, and texts come from the helpers in describe. LaunchStatus adds the state of a
 * server's package where there is one to tell.
 */
import { McpLaunchResolutionStatus, type McpServerRecord } from '@shared/mcp/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import type { InstalledMcpItem, McpRegistryEntry, McpRegistryGroup } from '@window/services/mcp';
import { isQichachaRegistryEntry } from '@window/services/mcp';
import {
  Button,
  ClampedText,
  ConnectorIcon,
  classNames,
  EditIcon,
  IconButton,
  Spinner,
  Switch,
  Tooltip,
} from '@window/widgets';
import { Check, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { describeEntry, getLaunchStatusLabel, getRegistryGroupSummary, getTransportSummary } from './describe';

/**
 * Shared by installed and catalogue cards, so that both keep the same outline.
 */
const CARD = 'flex min-w-0 flex-col gap-2 rounded-lg border bg-surface-raised p-3.5';

interface InstalledCardProps {
  name: string;
  isEnabled: boolean;
  /** Absent for servers that are edited together elsewhere. */
  onEdit?(): void;
  onDelete(): void;
  onToggle(): void;
  text: string;
  children: ReactNode;
}

/**
 * The common frame: icon, name, buttons and switch on top, then the text, then whatever the caller
 * adds. The edit button exists only if onEdit is given, and an empty text takes no space.
 */
function InstalledCard({ name, isEnabled, onEdit, onDelete, onToggle, text, children }: InstalledCardProps) {
  return (
    <li className={CARD}>
      <div className="flex items-center gap-1">
        <ConnectorIcon className="size-5 shrink-0 text-text-secondary" />
        <h3 title={name} className="min-w-0 flex-1 truncate px-1 font-medium">
          {name}
        </h3>
        {onEdit && (
          <IconButton label={t('editMcpServer')} size="small" onClick={onEdit}>
            <EditIcon className="size-4" />
          </IconButton>
        )}
        <IconButton label={t('deleteMcpServer')} size="small" onClick={onDelete}>
          <Trash2 size={15} />
        </IconButton>
        <span className="ml-1.5 flex">
          <Switch label={t('mcpEnable', { name })} checked={isEnabled} onChange={onToggle} />
        </span>
      </div>
      {text && <ClampedText text={text} className="text-text-secondary" />}
      {children}
    </li>
  );
}

interface ItemCardProps {
  item: InstalledMcpItem;
  onEdit(server: McpServerRecord): void;
  onDelete(item: InstalledMcpItem): void;
  onToggle(item: InstalledMcpItem): void;
  onRetry(server: McpServerRecord): void;
}

export function ItemCard({ item, onEdit, onDelete, onToggle, onRetry }: ItemCardProps) {
  // Binds the item, so that the inner cards can call back without knowing it.
  const common = { onDelete: () => onDelete(item), onToggle: () => onToggle(item) };
  // Groups get no onEdit and so no edit button. After this return the item is known to be a single
  // server.
  if (item.kind === 'registryGroup') return <GroupCard group={item} {...common} />;
  const { server } = item;
  // What identifies the server at a glance: the command for stdio, the address for the other
  // transports.
  const place = server.transportType === 'stdio' ? server.command : server.url;
  // A problem replaces the launch status, and the dot before the place goes with it, as there is
  // nothing left to separate. The retry button depends only on a failed launch resolution, so it
  // can appear beside a problem. Without a description, the transport summary serves as the text.
  return (
    <InstalledCard
      name={server.name}
      isEnabled={server.enabled}
      text={server.description || getTransportSummary(server)}
      onEdit={() => onEdit(server)}
      {...common}
    >
      <div className="mt-auto flex min-w-0 items-center gap-2 text-small text-text-muted">
        <TransportBadge transport={server.transportType} />
        {!server.problem && <LaunchStatus server={server} />}
        {server.launchResolution?.status === McpLaunchResolutionStatus.Failed && (
          <button type="button" className="shrink-0 text-primary" onClick={() => onRetry(server)}>
            {t('mcpLaunchRetry')}
          </button>
        )}
        {place && (
          <span title={place} className="min-w-0 truncate">
            {!server.problem && '· '}
            {place}
          </span>
        )}
      </div>
      {server.problem && <Problem text={resolveLocalizedText(server.problem)} />}
    </InstalledCard>
  );
}

interface GroupCardProps {
  group: McpRegistryGroup;
  onDelete(): void;
  onToggle(): void;
}

/**
 * Shows several servers as one card with one switch. The switch is on if at least one server is
 * enabled: with one of three enabled it shows on. The badge takes the transport of the first
 * server, so the group must not be empty. Problems are listed per server, each with the server's
 * name in front.
 */
function GroupCard({ group, onDelete, onToggle }: GroupCardProps) {
  const { servers, registryEntry, registryId } = group;
  return (
    <InstalledCard
      name={registryEntry?.name ?? registryId}
      isEnabled={servers.some(({ enabled }) => enabled)}
      text={(registryEntry && describeEntry(registryEntry)) || getRegistryGroupSummary(group)}
      onDelete={onDelete}
      onToggle={onToggle}
    >
      <div className="mt-auto flex min-w-0 items-center gap-2 text-small text-text-muted">
        <TransportBadge transport={servers[0]!.transportType} />
        <span title={servers.map(({ name }) => name).join('\n')} className="min-w-0 truncate">
          {t('mcpServerCount', { count: servers.length })} · {servers.map(({ name }) => name).join(', ')}
        </span>
      </div>
      {servers.map(
        ({ id, name, problem }) => problem && <Problem key={id} text={`${name}: ${resolveLocalizedText(problem)}`} />,
      )}
    </InstalledCard>
  );
}

/**
 * Clamped like the descriptions, so a long message doesn't stretch the card.
 */
const Problem = ({ text }: { text: string }) => <ClampedText text={text} className="text-small text-danger" />;

const TransportBadge = ({ transport }: { transport: string }) => (
  <span className="shrink-0 rounded-md bg-surface-hover px-1.5 py-0.5 font-mono text-text-secondary">{transport}</span>
);

/**
 * A status that is not listed, such as Pending, gets no colour class and keeps the muted colour of
 * its row.
 */
const LAUNCH_STATUS_COLORS: Record<string, string> = {
  [McpLaunchResolutionStatus.Installing]: 'text-warning',
  [McpLaunchResolutionStatus.Ready]: 'text-success',
  [McpLaunchResolutionStatus.Failed]: 'text-danger',
};

function LaunchStatus({ server }: { server: McpServerRecord }) {
  const label = getLaunchStatusLabel(server);
  // No label means that there is no package to prepare, so nothing is drawn.
  if (!label) return null;
  // A label can exist without a resolution, since an npx server counts as pending before it has
  // one. The defaults cover that case.
  const { status = '', error } = server.launchResolution ?? {};
  return (
    <Tooltip content={error} maxWidth="24rem" multiline className="shrink-0">
      <span className={classNames('inline-flex items-center gap-1.5', LAUNCH_STATUS_COLORS[status])}>
        {status === McpLaunchResolutionStatus.Installing && <Spinner />}
        {label}
      </span>
    </Tooltip>
  );
}

interface CatalogueCardProps {
  entry: McpRegistryEntry;
  isAdded: boolean;
  isConnecting: boolean;
  onInstall(): void;
}

export function CatalogueCard({ entry, isAdded, isConnecting, onInstall }: CatalogueCardProps) {
  // Entries with a sign-in keep their button after they were added, so the user can connect again.
  // Others show only the "added" mark.
  const hasSignIn = isQichachaRegistryEntry(entry);
  // While connecting, the button is marked with aria-disabled and stays in the focus order.
  // McpManager's install also ignores a further connect request during that time. The label goes
  // by the running connection first, then by the kind of entry.
  return (
    <li className={CARD}>
      <div className="flex items-center gap-2">
        <h3 className="min-w-0 flex-1 truncate font-medium">{entry.name}</h3>
        {isAdded && (
          <span className="flex items-center gap-1 text-small text-success">
            <Check size={14} />
            {t('mcpAdded')}
          </span>
        )}
        {(!isAdded || hasSignIn) && (
          <Button size="small" aria-disabled={isConnecting} icon={isConnecting && <Spinner />} onClick={onInstall}>
            {t(isConnecting ? 'mcpConnecting' : hasSignIn ? 'mcpConnect' : 'mcpInstall')}
          </Button>
        )}
      </div>
      <ClampedText text={describeEntry(entry)} className="text-text-secondary" />
    </li>
  );
}
