/*
 * Picks requests, decisions, facts, commands, failures and file paths out of message text with
 * English and Chinese keyword patterns. The patterns built by keywords() are global and meant for
 * extractMatches, while the ones used with test() have no global flag. Finds are clipped but can
 * repeat, since removing duplicates is left to the merging step. Because only words are matched, a
 * find is a hint and not proof that something happened.
 */
import type { CoworkContinuityCapsule, CoworkMessage } from '@shared/cowork/records';
import { collapseWhitespace } from '@shared/cowork/text';
import {
  clip,
  MAX_COMPLETED_FACTS,
  MAX_OBJECTIVE_CHARS,
  MAX_RECENT_USER_REQUEST_CHARS,
  MAX_TEXT_CHARS,
} from './limits';

/**
 * Stops at a line break or sentence mark, or after 180 characters. The full stop counts too, so
 * 'Must keep the API.' gives 'Must keep the API', but a match also ends at the dot of a file name.
 */
const TO_SENTENCE_END = '[^\\r\\n。.!?]{0,180}';
/** Matches one of the words and what follows it. */
export const keywords = (words: string, rest: string) => new RegExp(`(?:${words})${rest}`, 'gi');

export const NEXT_STEP_RE = keywords('next|下一步|继续|todo|待办|pending|后续|接下来', TO_SENTENCE_END);
export const CONSTRAINT_RE = keywords(
  "不要|不能|避免|必须|需要|保持|兼容|don't|do not|must|should|avoid|keep|preserve",
  TO_SENTENCE_END,
);
export const DECISION_RE = keywords(
  '决定|确认|采用|不做|改为|方案|done|completed|implemented|fixed|decided',
  TO_SENTENCE_END,
);
const FAILURE_RE = keywords('failed|failure|error|exception|timeout|失败|报错|错误|超时', '[^\\r\\n]{0,220}');
export const COMMAND_WORDS = '\\b(?:npm|pnpm|yarn|node|npx|git|cargo|go|python|python3|pytest|vitest|tsc|eslint)\\b';
const COMMAND_RE = keywords(COMMAND_WORDS, '[^\\r\\n`]{0,180}');
export const COMPLETED_FACT_RE =
  /已|现在|当前|支持|集成|完成|就绪|正常|删除|保存在|文件在|created|added|implemented|completed|fixed|supports|ready|verified/i;
/**
 * A copy without the global flag. With it, test() would remember its last position and skip
 * matches in the next text.
 */
const HAS_NEXT_STEP = new RegExp(NEXT_STEP_RE.source, 'i');
/**
 * Anchored at both ends, so 'continue' is a mere prompt but 'continue with the docs' is a request.
 */
const CONTINUATION_PROMPT_RE = /^(?:继续|接着|继续吧|继续做|go on|continue|proceed|resume|next)$/i;

/** Matches a path with a directory and an extension. The first group is the path without the characters around it. */
export const FILE_PATH_RE =
  /(?:^|[\s"'`(])((?:[A-Za-z]:[\\/]|\.{0,2}\/)?(?:[\w@.+-]+[\\/])+[\w@.+-]+\.[A-Za-z0-9]+)(?=$|[\s"'`),:;])/g;

const COMPLETED_FACT_MIN_CHARS = 6;
const COMMANDS_PER_RESULT = 3;
const FAILURES_PER_RESULT = 3;

/** Returns the first matches in a text, repeats included. */
export function extractMatches(text: string, pattern: RegExp, limit: number): string[] {
  // matchAll works on a copy of the pattern, so the shared global patterns carry no position from
  // call to call.
  const found: string[] = [];
  for (const match of text.matchAll(pattern)) {
    if (found.length === limit) break;
    // FILE_PATH_RE has a group for the bare path. The keyword patterns have none, so their whole
    // match is used.
    const item = clip(match[1] ?? match[0]);
    if (item) found.push(item);
  }
  return found;
}

/** Returns the newest request. "Go on" counts only if there is no previous objective. */
export function findLatestUserObjective(userTexts: string[], previous?: string): string | undefined {
  const objective = userTexts
    .map(text => clip(text, MAX_OBJECTIVE_CHARS))
    .findLast(text => text && !(previous && CONTINUATION_PROMPT_RE.test(text)));
  return objective ?? previous;
}

export function extractRecentUserRequests(userTexts: string[]): string[] {
  return userTexts
    .map(text => clip(text, MAX_RECENT_USER_REQUEST_CHARS))
    .filter(text => text && !CONTINUATION_PROMPT_RE.test(text));
}

export function extractCompletedFacts(assistantText: string): string[] {
  const facts: string[] = [];
  // The ASCII full stop is not a separator here, which keeps file names such as main.ts whole.
  for (const piece of assistantText.split(/[\r\n。!?！？]+/)) {
    if (facts.length === MAX_COMPLETED_FACTS) break;
    const fact = cleanCompletedFact(piece);
    if (fact.length < COMPLETED_FACT_MIN_CHARS) continue;
    // A sentence that also speaks of a next step is no finished fact, so 'fixed the parser, tests
    // pending' is left out.
    if (COMPLETED_FACT_RE.test(fact) && !HAS_NEXT_STEP.test(fact)) facts.push(fact);
  }
  return facts;
}

export function summarizeToolResults(messages: CoworkMessage[]): {
  commands: string[];
  failures: CoworkContinuityCapsule['recentFailures'];
} {
  const results = messages
    .filter(message => message.type === 'tool_result')
    .map(({ content }) => ({
      commands: extractMatches(content, COMMAND_RE, COMMANDS_PER_RESULT),
      failures: extractMatches(content, FAILURE_RE, FAILURES_PER_RESULT),
    }));
  return {
    commands: results.flatMap(result => result.commands),
    failures: results.flatMap(({ commands: [command], failures }) =>
      failures.map(summary => ({ ...(command && { command }), summary })),
    ),
  };
}

export function extractCapabilities(messages: CoworkMessage[]): CoworkContinuityCapsule['activeCapabilities'] {
  return messages.flatMap(({ metadata }) => [
    ...textsOf(metadata?.skillIds).map(id => ({ kind: 'skill' as const, id })),
    ...textsOf(metadata?.kitIds).map(id => ({ kind: 'kit' as const, id })),
  ]);
}

/**
 * Metadata is unchecked, so anything but an array gives an empty list and entries that aren't
 * strings are skipped.
 */
function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(item => typeof item === 'string') : [];
}

/** Removes links, addresses, and the markup of lists, quotes and tables. */
function cleanCompletedFact(piece: string): string {
  // Links are replaced by their label before bare addresses go. In the other order, removing the
  // address would swallow the closing bracket and leave half a link behind.
  const plain = piece.replace(/\[([^\][]*)\]\([^)]*\)/g, '$1').replace(/https?:\/\/\S*/g, '');
  return clip(collapseWhitespace(stripMarks(plain).replaceAll('|', ' ')), MAX_TEXT_CHARS);
}

/**
 * Trims from both ends by index, so marks inside the text stay. Text made up of marks alone
 * becomes empty and then fails the minimum length.
 */
function stripMarks(text: string): string {
  const isMark = (index: number) => /[\s>*\-|:：]/.test(text[index]!);
  let start = 0;
  let end = text.length;
  while (start < end && isMark(start)) start++;
  while (end > start && isMark(end - 1)) end--;
  return text.slice(start, end);
}
