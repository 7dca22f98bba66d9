/*
 * Turns approval events from the runtime into checked records, those records into permission
 * requests for the user, and the user's answer back into a decision. Both parsers go through
 * parseRequest and give null when a payload has no usable id or request record. The raw request
 * travels along with the parsed fields, because the builders read further fields from it. No state
 * is kept between the steps, so the caller must hold on to the request id and the allowed
 * decisions until the answer arrives.
 */
import { parseChannelSessionKey } from '@shared/cowork/channelKeys';
import { describeCommand, isDeleteCommand } from '@shared/cowork/commandDanger';
import type { CoworkPermissionRequest, CoworkPermissionResult } from '@shared/cowork/records';
import { hasText, trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { OpenClawApprovalDecision } from '@shared/runtime';

type Fields = Record<string, unknown>;

/**
 * requestId is never empty here, whereas sessionKey isn't checked and can be empty.
 */
interface ParsedRequest {
  requestId: string;
  request: Fields;
  sessionKey: string;
}

export interface ExecApproval extends ParsedRequest {
  command: string;
  shouldAutoApprove: boolean;
}

export interface PluginApproval extends ParsedRequest {
  allowedDecisions?: OpenClawApprovalDecision[];
}

/**
 * Typed as unknown[] so that includes() accepts unchecked values. The satisfies clause rejects a
 * wrong entry but doesn't notice a missing one, so a decision added to the type must be added here
 * by hand.
 */
const DECISIONS: unknown[] = ['allow-once', 'allow-always', 'deny'] satisfies OpenClawApprovalDecision[];

/** Approves everything but deletions, and deletions too in channel sessions, where nobody sits at the machine. */
export function parseExecApprovalRequestedPayload(payload: unknown): ExecApproval | null {
  const parsed = parseRequest(payload);
  if (!parsed) return null;
  const command = typeof parsed.request.command === 'string' ? parsed.request.command : '';
  const shouldAutoApprove = !!parseChannelSessionKey(parsed.sessionKey) || !isDeleteCommand(command);
  return { ...parsed, command, shouldAutoApprove };
}

export function parsePluginApprovalRequestedPayload(payload: unknown): PluginApproval | null {
  const parsed = parseRequest(payload);
  if (!parsed) return null;
  const { allowedDecisions } = parsed.request;
  const known = Array.isArray(allowedDecisions)
    ? allowedDecisions.filter(decision => DECISIONS.includes(decision))
    : [];
  // Repeats and unknown values go: ['deny', 'deny', 'later'] becomes ['deny']. With nothing left
  // the field is omitted, because mayAnswer reads a missing list as no limit but an empty one as a
  // ban on everything.
  return { ...parsed, ...(known.length > 0 && { allowedDecisions: [...new Set(known)] }) };
}

export const parseApprovalResolvedPayload = (payload: unknown) =>
  (isRecord(payload) && trimmedText(payload.id)) || null;

function parseRequest(payload: unknown): ParsedRequest | null {
  if (!isRecord(payload) || !isRecord(payload.request)) return null;
  const requestId = trimmedText(payload.id);
  if (!requestId) return null;
  return { requestId, request: payload.request, sessionKey: trimmedText(payload.request.sessionKey) };
}

/**
 * The fields named here are spread after those of describeCommand, so they win if both have the
 * same name.
 */
export function buildExecApprovalPermissionRequest({ requestId, request, command }: ExecApproval) {
  return {
    requestId,
    toolName: 'Bash',
    toolInput: {
      ...describeCommand(command),
      ...orNull(request, ['cwd', 'host', 'security', 'ask', 'resolvedPath', 'sessionKey', 'agentId']),
    },
    toolUseId: requestId,
  } satisfies CoworkPermissionRequest;
}

export function buildPluginApprovalPermissionRequest({ requestId, request, allowedDecisions }: PluginApproval) {
  const named = ['title', 'description', 'severity', 'pluginId', 'toolName', 'toolCallId', 'sessionKey', 'agentId'];
  // The shown tool name falls back to the plugin id and then to a fixed label, while toolInput
  // keeps the request's own toolName or null. The tool call id links the request to a call.
  // Without one the request id takes its place.
  return {
    requestId,
    toolName: trimmedText(request.toolName) || trimmedText(request.pluginId) || 'PluginApproval',
    toolInput: { approvalKind: 'plugin', ...orNull(request, named), allowedDecisions: allowedDecisions ?? null },
    toolUseId: hasText(request.toolCallId) ? request.toolCallId : requestId,
  } satisfies CoworkPermissionRequest;
}

/** Translates the user's answer into the narrowest decision that the runtime knows. */
export function resolveApprovalDecision(
  { allowAlways, allowedDecisions }: { allowAlways?: boolean; allowedDecisions?: OpenClawApprovalDecision[] },
  { behavior }: Pick<CoworkPermissionResult, 'behavior'>,
): OpenClawApprovalDecision {
  if (behavior !== 'allow') return 'deny';
  const mayAnswer = (decision: OpenClawApprovalDecision) => !allowedDecisions || allowedDecisions.includes(decision);
  // A lasting approval needs both the user's wish and the runtime's offer. With allowAlways set
  // and only 'allow-once' and 'deny' offered, this line is passed over and the next one answers
  // 'allow-once'.
  if (allowAlways && mayAnswer('allow-always')) return 'allow-always';
  if (mayAnswer('allow-once')) return 'allow-once';
  return mayAnswer('allow-always') ? 'allow-always' : 'deny';
}

/**
 * Gives each name a key, with null for a missing value. Because of ??, values such as 0, false and
 * '' stay as they are.
 */
const orNull = (request: Fields, names: string[]) =>
  Object.fromEntries(names.map(name => [name, request[name] ?? null]));
