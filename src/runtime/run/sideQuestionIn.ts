import { SIDE_QUESTION_PREFIX } from '@shared/runtime';

/** The question of a message that asks aside. */
export function sideQuestionIn(message: string): string | undefined {
  const text = message.trim();
  if (!text.startsWith(`${SIDE_QUESTION_PREFIX} `)) return undefined;
  return text.slice(SIDE_QUESTION_PREFIX.length).trim();
}
