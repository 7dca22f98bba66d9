import type { IMGatewayManager, IMSessionMapping, IMStore } from '@main/im/types';
import { AgentId } from '@shared/agents/constants';
import { type ImPlatform, type ParsedImConversationId, PlatformRegistry, parseImConversationId } from '@shared/im';
import { isRecord } from '@shared/json';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import type { GatewayClientLike } from '@shared/runtime';
import { DeliveryMode, PayloadKind, SessionTarget } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskInput } from '@shared/scheduledTasks/records';
import { resolveConversationAgentIdFromMappings } from './conversations';
import {
  peerKeyOf,
  resolveGroupDeliveryTargetFromSessions,
  resolveImDeliveryHintsFromSessions,
} from './sessionEntries';

/** Their groups have ids in which upper and lower case differ. */
export const CASE_SENSITIVE_GROUP_TARGET_PLATFORMS: ReadonlySet<ImPlatform> = new Set(['dingtalk', 'wecom']);

const SESSIONS_LIMIT = 500;
const SESSIONS_TIMEOUT_MS = 10_000;

/** What the scheduler needs of the link to the agent runtime. */
export interface SchedulerLink {
  getGatewayClient(): GatewayClientLike | null;
  getEngineStatusSnapshot(): Pick<OpenClawEngineStatus, 'phase'>;
  /** Starts the gateway if necessary. */
  connectGatewayIfNeeded(): Promise<void>;
}

export interface AnnounceDeps {
  getIMGatewayManager(): IMGatewayManager | null;
  getOpenClawRuntimeAdapter(): SchedulerLink | null;
}

/** The fields of a task that depend on where its result is announced. */
export type AnnounceInput = Pick<Partial<ScheduledTaskInput>, 'sessionTarget' | 'payload' | 'delivery' | 'agentId'>;

export interface ScheduledTaskAnnounceContext {
  platform: ImPlatform;
  /** The target as the window sent it. */
  rawTo: string;
  parsedConversation: ParsedImConversationId;
}

/**
 * The window names a target by our conversation id, but the runtime delivers to the ids of the platform. This changes
 * the input accordingly, as far as possible without a running gateway.
 */
export async function applyAnnounceDeliveryNormalization(input: AnnounceInput, deps: AnnounceDeps): Promise<void> {
  const context = applyLocalAnnounceDeliveryNormalization(input, deps);
  if (!context) return;
  await restoreAnnounceDeliveryHintsFromGateway(input, context, deps);
  await primeAnnounceReplyRoute(context, deps);
}

/** Returns undefined, and changes nothing, unless the result is announced in an instant messenger. */
export function applyLocalAnnounceDeliveryNormalization(
  input: AnnounceInput,
  deps: Pick<AnnounceDeps, 'getIMGatewayManager'>,
): ScheduledTaskAnnounceContext | undefined {
  const { delivery } = input;
  if (delivery?.mode !== DeliveryMode.Announce || !delivery.channel || !delivery.to) return undefined;
  const platform = PlatformRegistry.platformOfChannel(delivery.channel);
  if (!platform) return undefined;
  const store = deps.getIMGatewayManager()?.getIMStore();
  const mappings = store?.listSessionMappings(platform) ?? [];

  // The runtime delivers only what an agent said in a session of its own.
  input.sessionTarget = SessionTarget.Isolated;
  if (input.payload?.kind === PayloadKind.SystemEvent) {
    input.payload = { kind: PayloadKind.AgentTurn, message: input.payload.text };
  }
  const rawTo = delivery.to;
  const parsedConversation = parseImConversationId(rawTo);
  delivery.to = normalizeImAnnounceDeliveryTo(rawTo, mappings, platform);
  if (delivery.to !== rawTo) console.debug('[ScheduledTask] normalized IM delivery.to:', rawTo, '->', delivery.to);
  const account = parsedConversation.accountId ?? delivery.accountId;
  bindAgent(input, () =>
    resolveConversationAgentIdFromMappings(mappings, rawTo, account, { platform, ...bindingsIn(store) }),
  );
  return { platform, rawTo, parsedConversation };
}

/** Returns the platform's own id of a person or group. */
export function normalizeImAnnounceDeliveryTo(
  rawTo: string,
  mappings: readonly IMSessionMapping[],
  platform: ImPlatform,
): string {
  const { peerKind, peerId } = parseImConversationId(rawTo);
  if (peerKind) return peerId;
  const colon = rawTo.lastIndexOf(':');
  if (CASE_SENSITIVE_GROUP_TARGET_PLATFORMS.has(platform) && colon < 0) return rawTo;
  const known = mappings.find(({ imConversationId }) => peerKeyOf(imConversationId) === peerKeyOf(rawTo));
  if (known) return parseImConversationId(known.imConversationId).peerId;
  return (colon > 0 && rawTo.slice(colon + 1)) || rawTo;
}

/**
 * The runtime knows the exact ids of conversations, and which bot they belong to. With `casingOnly` only the ids of
 * groups are restored. Never fails: without the gateway the input stays as it is.
 */
export async function restoreAnnounceDeliveryHintsFromGateway(
  { delivery }: AnnounceInput,
  { platform, parsedConversation }: ScheduledTaskAnnounceContext,
  { getOpenClawRuntimeAdapter }: Pick<AnnounceDeps, 'getOpenClawRuntimeAdapter'>,
  { casingOnly = false } = {},
): Promise<void> {
  if (delivery?.mode !== DeliveryMode.Announce || !delivery.channel || !delivery.to) return;
  try {
    if (!(await ensureScheduledTaskGatewayClient(getOpenClawRuntimeAdapter))) return;
    const client = asGatewayRpcClient(getOpenClawRuntimeAdapter()?.getGatewayClient());
    if (!client) return;
    const answer = await client.request<unknown>(
      'sessions.list',
      { includeGlobal: true, includeUnknown: true, limit: SESSIONS_LIMIT },
      { timeoutMs: SESSIONS_TIMEOUT_MS },
    );
    const sessions: unknown[] = isRecord(answer) && Array.isArray(answer.sessions) ? answer.sessions : [];
    const selectedAccountId = delivery.accountId;

    const hints = casingOnly
      ? undefined
      : resolveImDeliveryHintsFromSessions({
          sessions,
          channel: delivery.channel,
          peerId: delivery.to,
          preferredAccountId: parsedConversation.accountId,
        });
    if (hints && hints.to !== delivery.to) {
      const change = [delivery.to, '->', hints.to];
      console.log('[ScheduledTask] restored delivery.to casing from gateway session:', ...change);
      delivery.to = hints.to;
    }
    if (hints?.accountId && !delivery.accountId) delivery.accountId = hints.accountId;

    if (!CASE_SENSITIVE_GROUP_TARGET_PLATFORMS.has(platform)) return;
    const group = resolveGroupDeliveryTargetFromSessions({
      sessions,
      platform,
      peerId: delivery.to,
      preferredAccountId: selectedAccountId,
    });
    if (!group || group === delivery.to) return;
    const change = [delivery.to, '->', group];
    console.log(`[ScheduledTask] restored ${platform} group delivery.to casing from gateway origin:`, ...change);
    delivery.to = group;
  } catch (error) {
    console.warn('[ScheduledTask] failed to restore IM delivery target from gateway sessions:', error);
  }
}

/** Only DingTalk needs to know how to answer before something is sent. */
export async function primeAnnounceReplyRoute(
  { platform, rawTo }: ScheduledTaskAnnounceContext,
  { getIMGatewayManager }: Pick<AnnounceDeps, 'getIMGatewayManager'>,
): Promise<void> {
  if (platform !== 'dingtalk') return;
  const im = getIMGatewayManager();
  const mapping = im?.getIMStore()?.getSessionMapping(rawTo, platform);
  if (mapping) await im?.primeConversationReplyRoute(platform, rawTo, mapping.coworkSessionId);
}

/** Connects to a running gateway. Returns false without waiting if it is not running. */
export async function ensureScheduledTaskGatewayClient(getLink: () => SchedulerLink | null): Promise<boolean> {
  const link = getLink();
  if (!link) return false;
  if (link.getGatewayClient()) return true;
  if (link.getEngineStatusSnapshot().phase !== OpenClawEnginePhase.Running) return false;
  await link.connectGatewayIfNeeded();
  return link.getGatewayClient() !== null;
}

/** The client comes from the runtime's installation, so it may be another than we know. */
function asGatewayRpcClient(value: unknown): GatewayClientLike | undefined {
  const client = value as GatewayClientLike | null | undefined;
  return typeof client?.request === 'function' ? client : undefined;
}

/** Runs the task as the agent of the conversation, unless the user chose another one. */
function bindAgent(input: AnnounceInput, findAgent: () => string | undefined): void {
  const chosen = input.agentId?.trim();
  if (chosen && chosen !== AgentId.Main) return;
  try {
    const agentId = findAgent();
    if (!agentId || agentId === AgentId.Main) return;
    input.agentId = agentId;
    console.log('[ScheduledTask] bound delivery job to conversation agent:', agentId);
  } catch (error) {
    console.warn('[ScheduledTask] failed to resolve conversation agent binding:', error);
  }
}

const bindingsIn = (store?: IMStore | null) => {
  const platformAgentBindings = store?.getIMSettings().platformAgentBindings;
  return platformAgentBindings && { platformAgentBindings };
};
