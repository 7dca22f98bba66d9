/*
 * Brings progress reports of media tasks to the tool messages that show them, in whichever order
 * the two arrive. An update is first merged into pendingMediaStatusUpdates and then applied to a
 * loaded message of the open session. A message that enters later collects the retained details
 * through withRetainedMediaStatus. Both paths use the same matching and merging.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { plainList } from './plainList';
import type { MediaStatusDetails, RetainedMediaStatusUpdate } from './records';
import { shareResultText } from './resultText';
import type { CoworkState } from './state';

const MEDIA_TOOLS = ['crubelai_image_generate', 'crubelai_video_generate'];

/** Merges a newer record into an older one. The poll count never decreases. */
export function mergeMediaDetails(older: MediaStatusDetails = {}, newer: MediaStatusDetails = {}): MediaStatusDetails {
  // The count is taken out of the spread because a newer record with a lower or undefined count
  // would overwrite the older. Counts of 5 and 3 give 5; without a finite count the field is left
  // out.
  const { pollCount: _, ...merged } = { ...older, ...newer };
  const counts = [older.pollCount, newer.pollCount].filter(count => Number.isFinite(count)) as number[];
  return counts.length ? { ...merged, pollCount: Math.max(...counts) } : merged;
}

/** Updates the task's message if it is loaded, and keeps the update for a later load. */
export function updateMediaStatus(state: CoworkState, sessionId: string, update: RetainedMediaStatusUpdate): void {
  // Retaining comes first, as its result also holds what earlier updates said about the task.
  const retained = retainMediaStatusUpdate(state, sessionId, update);
  if (state.currentSession?.id !== sessionId) return;
  const { messages } = state.currentSession;
  const position = plainList(messages).findIndex(message => belongsTo(message, retained));
  if (position >= 0) messages[position] = withDetails(messages[position]!, retained);
}

/** Adds retained media progress to a message that enters the open session. */
export function withRetainedMediaStatus(state: CoworkState, sessionId: string, message: CoworkMessage): CoworkMessage {
  const updates = state.pendingMediaStatusUpdates[sessionId] ?? [];
  return updates.filter(update => belongsTo(message, update)).reduce(withDetails, shareResultText(message));
}

function retainMediaStatusUpdate(
  state: CoworkState,
  sessionId: string,
  { toolCallId, details }: RetainedMediaStatusUpdate,
): RetainedMediaStatusUpdate {
  state.pendingMediaStatusUpdates[sessionId] ??= [];
  const updates = state.pendingMediaStatusUpdates[sessionId];
  const taskIds = taskIdsOf(details);
  // A different call may report on the same task, so a shared task id is enough for a match.
  const known = updates.find(
    update => update.toolCallId === toolCallId || taskIdsOf(update.details).some(id => taskIds.includes(id)),
  );
  const merged = { toolCallId, details: mergeMediaDetails(known?.details, details) };
  // The known record also takes over the newer call id, and later matches by call use that one.
  if (known) Object.assign(known, merged);
  else updates.push(merged);
  return merged;
}

function taskIdsOf({ taskId, upstreamTaskId }: MediaStatusDetails): string[] {
  // Ids are trimmed and blank ones dropped, so two records without a usable id do not match each
  // other.
  return [taskId, upstreamTaskId].filter(id => typeof id === 'string').flatMap(id => id.trim() || []);
}

/**
 * A message matches as the call itself, or as a status request to a media tool that names the
 * task.
 */
function belongsTo({ type, metadata }: CoworkMessage, { toolCallId, details }: RetainedMediaStatusUpdate): boolean {
  if (type !== 'tool_use' || !metadata) return false;
  if (metadata.toolUseId === toolCallId) return true;
  const input = metadata.toolInput;
  const asksForStatus = MEDIA_TOOLS.includes(metadata.toolName ?? '') && input?.action === 'status';
  return asksForStatus && typeof input.taskId === 'string' && taskIdsOf(details).includes(input.taskId.trim());
}

function withDetails(message: CoworkMessage, { details }: RetainedMediaStatusUpdate): CoworkMessage {
  const shown = message.metadata?.mediaStatusDetails as MediaStatusDetails | undefined;
  // Copies the message and its metadata, so the object passed in stays unchanged.
  return { ...message, metadata: { ...message.metadata, mediaStatusDetails: mergeMediaDetails(shown, details) } };
}
