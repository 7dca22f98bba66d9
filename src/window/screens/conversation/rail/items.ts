import { DefaultAgentProfile } from '@shared/agents/constants';
import { COWORK_RAIL_PREVIEW_MAX_LENGTH, COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH } from '@shared/cowork/constants';
import { CoworkMessageType } from '@shared/cowork/enums';
import { getCoworkRailPreview } from '@shared/cowork/railPreview';
import type { CoworkMessage, CoworkMessageRailItem } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import type { ConversationTurn } from '@window/services/cowork/turns';
import { parseProposedPlanBlock } from '../plan/proposedPlan';

/** A line of the rail: one turn of the session, loaded or not. */
export interface ConversationRailItem {
  key: string;
  /** Where the line leads; placeholders have none. */
  messageId?: string;
  /** Position among the loaded turns, or -1. */
  turnIndex: number;
  /** Counted from the first message of the task, whether it is loaded or not. */
  absoluteIndex: number;
  /** What the user said. */
  label: string;
  /** What the agent answered. */
  summary: string;
  contentLen: number;
  isLoaded: boolean;
  isPlaceholder?: boolean;
}

export function getRailLabel(content: string, fallback: string, maxLength = COWORK_RAIL_PREVIEW_MAX_LENGTH): string {
  const { visibleText, planText } = parseProposedPlanBlock(content);
  const source = [visibleText, planText].filter(hasText).join('\n') || content;
  return getCoworkRailPreview(source, fallback, maxLength);
}

/** Answers with text; thoughts have no line of their own. */
function railAnswersOf({ assistantItems }: ConversationTurn): CoworkMessage[] {
  return assistantItems.flatMap(item =>
    item.type === 'assistant' && !item.message.metadata?.isThinking && hasText(item.message.content)
      ? [item.message]
      : [],
  );
}

/** The message of the turn's answer to which a line can lead. */
export const getAssistantRailMessageId = (turn: ConversationTurn): string | undefined => railAnswersOf(turn)[0]?.id;

/** Items of the loaded turns. `positions` holds the places of the loaded messages among all of the session. */
export function buildRailItems(
  turns: readonly ConversationTurn[],
  positions: ReadonlyMap<string, number>,
): ConversationRailItem[] {
  const items: ConversationRailItem[] = [];
  for (const [turnIndex, turn] of turns.entries()) {
    const answers = railAnswersOf(turn);
    const messageId = turn.userMessage?.id ?? answers[0]?.id;
    if (!messageId) continue;
    const question = turn.userMessage?.content;
    const answer = answers.map(({ content }) => content).join('');
    const { Name } = DefaultAgentProfile;
    items.push({
      key: `${turn.id}-turn`,
      messageId,
      turnIndex,
      absoluteIndex: positions.get(messageId) ?? items.length,
      label: question === undefined ? Name : getRailLabel(question, `Turn ${turnIndex + 1}`),
      summary: answer && getRailLabel(answer, Name, COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH),
      contentLen: (question?.length ?? 0) + answer.length,
      isLoaded: true,
    });
  }
  return items;
}

/** Message ids to positions among the loaded turns. */
export function buildLoadedRailTurnMap(turns: readonly ConversationTurn[]): Map<string, number> {
  const map = new Map<string, number>();
  for (const [index, turn] of turns.entries()) {
    for (const id of [turn.userMessage?.id, getAssistantRailMessageId(turn)]) {
      if (id) map.set(id, index);
    }
  }
  return map;
}

/** Items of the whole session: each user message together with the answers that follow it. */
export function buildRailItemsFromIndex(
  entries: readonly CoworkMessageRailItem[],
  loadedTurns: ReadonlyMap<string, number>,
): ConversationRailItem[] {
  const items: ConversationRailItem[] = [];
  for (let start = 0, end = 0; start < entries.length; start = end) {
    const first = entries[start]!;
    const isQuestion = first.type === CoworkMessageType.User;
    end = start + 1;
    while (isQuestion && entries[end]?.type === CoworkMessageType.Assistant) end += 1;

    const answers = isQuestion ? entries.slice(start + 1, end) : [first];
    const group = entries.slice(start, end);
    const loaded = group.find(({ messageId }) => loadedTurns.has(messageId));
    const turnIndex = loaded ? loadedTurns.get(loaded.messageId)! : -1;
    items.push({
      key: group.map(({ messageId }) => messageId).join(':'),
      messageId: first.messageId,
      turnIndex,
      absoluteIndex: first.messageOffset,
      label: isQuestion ? first.preview : DefaultAgentProfile.Name,
      summary: answers.map(({ preview }) => preview).join(' '),
      contentLen: group.reduce((sum, { contentLen }) => sum + contentLen, 0),
      isLoaded: turnIndex >= 0,
    });
  }
  return items;
}

/**
 * Builds the items anew for each word that streams in. Only the last turn changes then, so those before it are kept: there
 * may be thousands.
 */
export function createRailItemsBuilder() {
  let entries: readonly CoworkMessageRailItem[] = [];
  let turns: readonly ConversationTurn[] = [];
  let earlier: readonly ConversationRailItem[] = [];
  let lastTurn = 0;

  return (newEntries: readonly CoworkMessageRailItem[], newTurns: readonly ConversationTurn[]) => {
    const loadedTurns = buildLoadedRailTurnMap(newTurns);
    const newLastTurn = Math.max(
      0,
      newEntries.findLastIndex(({ type }) => type === CoworkMessageType.User),
    );
    const isKnown =
      newLastTurn === lastTurn &&
      newTurns.length === turns.length &&
      newTurns.every((turn, index) => turn === turns[index] || index === turns.length - 1) &&
      (newEntries === entries || entries.every((entry, index) => index >= lastTurn || entry === newEntries[index]));
    if (!isKnown) earlier = buildRailItemsFromIndex(newEntries.slice(0, newLastTurn), loadedTurns);
    [entries, turns, lastTurn] = [newEntries, newTurns, newLastTurn];
    return [...earlier, ...buildRailItemsFromIndex(newEntries.slice(newLastTurn), loadedTurns)];
  };
}

/** Fills the places of turns that nothing is known of, two messages for each. */
export function buildPlaceholderRailItems(
  totalMessages: number,
  loaded: readonly ConversationRailItem[],
): readonly ConversationRailItem[] {
  const count = Math.max(0, Math.floor(totalMessages));
  if (count <= loaded.length) return loaded;
  const bySlot = new Map(loaded.map(item => [Math.floor(item.absoluteIndex / 2), item]));
  return Array.from(
    { length: Math.max(loaded.length, Math.ceil(count / 2)) },
    (_, slot): ConversationRailItem =>
      bySlot.get(slot) ?? {
        key: `placeholder-${slot}`,
        turnIndex: -1,
        absoluteIndex: Math.min(Math.max(0, count - 1), slot * 2),
        label: `Turn ${slot + 1}`,
        summary: '',
        contentLen: 1,
        isLoaded: false,
        isPlaceholder: true,
      },
  );
}

export interface RailRange {
  first: number;
  last: number;
}

/** The items that lead to each loaded turn. */
export function buildTurnToRailRange(items: readonly ConversationRailItem[]): Map<number, RailRange> {
  const ranges = new Map<number, RailRange>();
  for (const [index, { turnIndex }] of items.entries()) {
    if (turnIndex < 0) continue;
    const range = ranges.get(turnIndex);
    if (range) range.last = index;
    else ranges.set(turnIndex, { first: index, last: index });
  }
  return ranges;
}
