import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { RuntimeTool } from '@shared/runtime';
import { extractToolDetails } from './toolText';

/** Counts how often the agent has asked for the status of each media task. */
export interface MediaPollState {
  mediaStatusPollCountByToolCallId: Map<string, number>;
  mediaStatusPollCountByTaskId: Map<string, number>;
  mediaStatusPollBaseByToolCallId: Map<string, number>;
}

export interface MediaStatusToolArgs {
  taskId: string;
  mediaType: 'image' | 'video';
}

const MEDIA_TYPES: Record<string, MediaStatusToolArgs['mediaType']> = {
  [RuntimeTool.ImageGenerate]: 'image',
  [RuntimeTool.VideoGenerate]: 'video',
};

export function getMediaStatusToolArgs(toolName: string, args: unknown): MediaStatusToolArgs | undefined {
  const mediaType = MEDIA_TYPES[toolName];
  if (!mediaType || !isRecord(args) || args.action !== 'status' || !hasText(args.taskId)) return undefined;
  return { taskId: args.taskId.trim(), mediaType };
}

/**
 * Returns the details of a tool event. For the status of a media task it adds how often the agent has asked so far.
 * That number never goes down, although each call counts from 1 again.
 */
export function resolveMediaStatusToolDetails(
  turn: MediaPollState,
  toolCallId: string,
  toolName: string,
  args: unknown,
  payload: unknown,
  phase: string,
  toolText: string,
): Record<string, unknown> | undefined {
  const details = extractToolDetails(payload);
  const call = getMediaStatusToolArgs(toolName, args);
  if (!call) return details;

  const { pollCount: reported, ...kept } = details ?? {};
  const shown = countPolls(turn, toolCallId, call.taskId, readMediaPollCount(reported), phase);
  const status = hasText(kept.status) ? kept.status : lineValue(toolText, 'Status');
  const upstreamTaskId = hasText(kept.upstreamTaskId) ? kept.upstreamTaskId : lineValue(toolText, 'Task ID');
  return {
    ...kept,
    taskId: hasText(kept.taskId) ? kept.taskId : call.taskId,
    ...(upstreamTaskId && { upstreamTaskId }),
    ...(status && { status }),
    ...(shown > 1 && { pollCount: shown }),
    isMediaStatusPolling: true,
    mediaType: call.mediaType,
  };
}

/** Returns the count to show, or 0 for none. */
function countPolls(
  turn: MediaPollState,
  toolCallId: string,
  taskId: string,
  reported: number | undefined,
  phase: string,
): number {
  const ofCall = turn.mediaStatusPollCountByToolCallId.get(toolCallId) ?? 0;
  const ofTask = turn.mediaStatusPollCountByTaskId.get(taskId) ?? 0;
  const base =
    turn.mediaStatusPollBaseByToolCallId.get(toolCallId) ?? (reported !== undefined && reported > ofTask ? 0 : ofTask);
  turn.mediaStatusPollBaseByToolCallId.set(toolCallId, base);

  const unreported = Math.max(ofCall, phase === 'update' ? ofTask + 1 : ofTask);
  const shown = Math.max(ofCall, ofTask, reported === undefined ? unreported : base + reported);
  if (shown === 0) return 0;
  turn.mediaStatusPollCountByToolCallId.set(toolCallId, shown);
  turn.mediaStatusPollCountByTaskId.set(taskId, shown);
  return shown;
}

function readMediaPollCount(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.floor(value) : undefined;
}

/** Reads a line such as "Status: done" from the text of a media tool. */
function lineValue(text: string, label: string): string | undefined {
  return new RegExp(`^\\s*${label}:\\s*(\\S.*)$`, 'im').exec(text)?.[1]?.trim();
}
