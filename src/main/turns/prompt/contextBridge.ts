import type { CoworkStore } from '@main/cowork';
import { getCronRunHistorySessionKey } from '@main/sync';
import { CoworkMessageType, CoworkSystemMessageKind } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText, truncateText } from '@shared/cowork/text';

const BRIDGE_MAX_MESSAGES = 20;
const BRIDGE_MAX_MESSAGE_CHARS = 4_000;
export const FORK_COMPACTION_SUMMARY_MAX_CHARS = 12_000;

const SPEAKERS: Partial<Record<CoworkMessageType, string>> = { user: 'User', assistant: 'Assistant' };

/**
 * Whether a scheduled run stands behind the user's last message. The runtime keeps each run apart, so its record of what
 * the user says in the conversation lacks them.
 */
export function hasUnseenRuns(
  store: Pick<CoworkStore, 'getLatestTexts'>,
  sessionId: string,
  currentPrompt: string,
): boolean {
  const asked = store
    .getLatestTexts(sessionId, [CoworkMessageType.User, CoworkMessageType.System], BRIDGE_MAX_MESSAGES)
    .filter(({ type, metadata }) => type === CoworkMessageType.User || getCronRunHistorySessionKey(metadata));
  if (isCurrentPrompt(asked.at(-1), currentPrompt)) asked.pop();
  return getCronRunHistorySessionKey(asked.at(-1)?.metadata) !== undefined;
}

/** The prompt of a turn is stored before it is sent. */
const isCurrentPrompt = (last: CoworkMessage | undefined, prompt: string) =>
  last?.type === CoworkMessageType.User &&
  last.content.trim() === prompt.trim() &&
  !getCronRunHistorySessionKey(last.metadata);

/** Sums up the conversation for a runtime that has no record of it: after a fork, or when its sessions are lost. */
export function buildBridgePrefix(
  store: Pick<CoworkStore, 'getSession' | 'getLatestTexts'>,
  sessionId: string,
  currentPrompt: string,
): string {
  const prompt = currentPrompt.trim();
  if (!prompt) return '';
  // A fork keeps its summary behind all other messages.
  const summaries = (store.getSession(sessionId)?.messages ?? []).filter(
    ({ type, metadata, content }) =>
      type === CoworkMessageType.System &&
      metadata?.kind === CoworkSystemMessageKind.ForkCompactionSummary &&
      hasText(content),
  );
  const visible = store.getLatestTexts(
    sessionId,
    [CoworkMessageType.User, CoworkMessageType.Assistant],
    BRIDGE_MAX_MESSAGES + 1,
  );
  if (isCurrentPrompt(visible.at(-1), prompt)) visible.pop();
  const recent = visible.slice(-BRIDGE_MAX_MESSAGES);
  if (recent.length === 0 && summaries.length === 0) return '';
  if (summaries.length > 0) {
    console.debug(`[OpenClawRuntime] injected ${summaries.length} fork compaction summary bridge message(s).`);
  }
  return [
    '[Context bridge from previous Kelvra Vorlo Code conversation]',
    'Use this prior context for continuity. Focus your final answer on the current request.',
    ...summaries.flatMap(({ content }) => [
      '[OpenClaw compaction summary from the fork source]',
      truncateText(content.trim(), FORK_COMPACTION_SUMMARY_MAX_CHARS),
    ]),
    ...(recent.length > 0 ? ['[Recent visible conversation before the fork]'] : []),
    ...recent.map(
      ({ type, content }) => `${SPEAKERS[type]}: ${truncateText(content.trim(), BRIDGE_MAX_MESSAGE_CHARS)}`,
    ),
  ].join('\n');
}
