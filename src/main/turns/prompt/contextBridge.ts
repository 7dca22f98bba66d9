import type { CoworkStore } from '@main/cowork';
import { CoworkMessageType, CoworkSystemMessageKind } from '@shared/cowork/enums';
import { hasText, truncateText } from '@shared/cowork/text';

const BRIDGE_MAX_MESSAGES = 20;
const BRIDGE_MAX_MESSAGE_CHARS = 4_000;
export const FORK_COMPACTION_SUMMARY_MAX_CHARS = 12_000;

const SPEAKERS: Partial<Record<CoworkMessageType, string>> = { user: 'User', assistant: 'Assistant' };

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
  // The last message is the prompt of this turn, which is already stored.
  const last = visible.at(-1);
  if (last?.type === CoworkMessageType.User && last.content.trim() === prompt) visible.pop();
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
