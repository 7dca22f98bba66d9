/*
 * Finds the newest answer with a plan and identifies that plan by message id and text hash.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { parseProposedPlanBlock } from './proposedPlan';

export interface LatestPlan {
  messageId: string;
  /** Differs when the same message later words the plan differently. */
  planTextHash: string;
}

/** In the newest answer that holds one. */
export function findLatestProposedPlan(messages: readonly CoworkMessage[]): LatestPlan | undefined {
  for (const { id, type, content, metadata } of messages.toReversed()) {
    // A cheap test before the full parse; it needs no closing tag.
    if (type !== CoworkMessageType.Assistant || metadata?.isThinking || !/<proposed_?plan/i.test(content)) continue;
    const { planText } = parseProposedPlanBlock(content);
    if (planText) return { messageId: id, planTextHash: hash(planText) };
  }
  return undefined;
}

function hash(text: string): string {
  let value = 5381;
  // `>>> 0` keeps the value an unsigned 32-bit number, so no minus sign gets into the string. For
  // "a": 5381 * 33 = 177573, and 177573 ^ 97 = 177604.
  for (let index = 0; index < text.length; index += 1) value = (Math.imul(value, 33) ^ text.charCodeAt(index)) >>> 0;
  return value.toString(36);
}
