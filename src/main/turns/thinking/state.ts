/** The thinking of a running turn. */
export interface OpenClawThinkingTurnState {
  /** The open thinking row. */
  messageId: string | null;
  currentText: string;
  /** Every thinking row of the turn whose place in the runtime's history is known. */
  messageIdByKey: Map<string, string>;
}

export const createOpenClawThinkingTurnState = (): OpenClawThinkingTurnState => ({
  messageId: null,
  currentText: '',
  messageIdByKey: new Map(),
});
