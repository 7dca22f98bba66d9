/*
 * Catches an error thrown while a turn is drawn and puts the turn's raw text in place of its
 * children. The failed flag belongs to the turn record held beside it in the state: React derives
 * the state again before each draw, so a new record clears the flag and the children are tried
 * once more.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import type { ConversationTurn } from '@window/services/cowork/turns';
import { t } from '@window/services/i18n';
import { PlainText } from '@window/widgets/text';
import { Component, type ReactNode } from 'react';

interface TurnErrorBoundaryProps {
  turn: ConversationTurn;
  children: ReactNode;
}

interface TurnErrorBoundaryState {
  turn?: ConversationTurn;
  hasFailed: boolean;
}

/** Shows the plain text of a turn that cannot be drawn, so that the rest of the conversation stays. */
export class TurnErrorBoundary extends Component<TurnErrorBoundaryProps, TurnErrorBoundaryState> {
  override state: TurnErrorBoundaryState = { hasFailed: false };

  static getDerivedStateFromError(): Partial<TurnErrorBoundaryState> {
    return { hasFailed: true };
  }

  /** Tries again when the turn has changed. */
  static getDerivedStateFromProps({ turn }: TurnErrorBoundaryProps, state: TurnErrorBoundaryState) {
    // Compares by identity, so a rebuilt record with equal content is also tried again. The draw
    // that follows an error still has the same turn; returning null there keeps hasFailed and lets
    // the fallback appear.
    return turn === state.turn ? null : { turn, hasFailed: false };
  }

  override componentDidCatch(error: unknown) {
    console.error(`Failed to draw turn ${this.props.turn.id}:`, error);
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <div className="my-3 rounded-lg border px-3.5 py-3">
        <div className="mb-2 text-small text-text-muted">{t('coworkTurnUnreadable')}</div>
        {textsOf(this.props.turn).map((text, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: plain texts without a state
          <PlainText key={index} text={text} />
        ))}
      </div>
    );
  }
}

function textsOf({ userMessage, assistantItems }: ConversationTurn): string[] {
  const messages: (CoworkMessage | undefined)[] = [
    userMessage,
    ...assistantItems.flatMap(item => (item.type === 'tool_group' ? [item.group.toolResult] : [item.message])),
  ];
  // Missing messages and blank contents drop out: 'Hi', undefined and '  ' leave ['Hi'].
  return messages.map(message => `${message?.content ?? ''}`.trim()).filter(Boolean);
}
