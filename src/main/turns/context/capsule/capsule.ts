/*
 * Builds the next revision of a session's continuity capsule from recent messages and the capsule
 * before it. Messages are split by speaker, searched for keywords by the extraction functions, and
 * the finds are merged with the remembered lists under fixed limits. It stores nothing and changes
 * neither input, so the caller must keep the result and pass it in as previous next time. What has
 * left the message window survives only through that previous capsule.
 */
import type { ContinuityCapsuleSource } from '@shared/cowork/enums';
import type { CoworkContinuityCapsule, CoworkMessage } from '@shared/cowork/records';
import {
  CONSTRAINT_RE,
  DECISION_RE,
  extractCapabilities,
  extractCompletedFacts,
  extractMatches,
  extractRecentUserRequests,
  FILE_PATH_RE,
  findLatestUserObjective,
  NEXT_STEP_RE,
  summarizeToolResults,
} from './extraction';
import * as limits from './limits';
import { mergeCapabilities, mergeChronologicalStrings, mergeFailures, mergeFiles, mergeStrings } from './merging';

/**
 * Older messages aren't searched again. What was found in them lives on in the previous capsule
 * until newer items push it out.
 */
const WINDOW_MESSAGES = 40;

export interface CapsuleInput {
  sessionId: string;
  /** Oldest first. */
  messages: CoworkMessage[];
  /**
   * Null and undefined both mean that there is no earlier capsule, and the revision then starts at
   * 1.
   */
  previous?: CoworkContinuityCapsule | null;
  source: ContinuityCapsuleSource;
  sourceMessageId?: string;
  compactedAt?: number;
  now?: number;
}

/**
 * Sums up the state of the session's work from its latest messages and the previous summary. It only looks for
 * keywords, because it runs often.
 */
export function buildCoworkContinuityCapsule(input: CapsuleInput): CoworkContinuityCapsule {
  const { sessionId, source, now = Date.now() } = input;
  const previous = input.previous ?? undefined;
  // Blank messages are removed before the slice, so they don't use up places in the window.
  const messages = input.messages.filter(({ content }) => content.trim()).slice(-WINDOW_MESSAGES);
  const textsOf = (type: CoworkMessage['type']) => messages.filter(m => m.type === type).map(m => m.content);
  const userTexts = textsOf('user');
  const userText = userTexts.join('\n');
  const assistantText = textsOf('assistant').join('\n');
  // Joined with line breaks because the keyword patterns stop at one. A match can't run from one
  // message into the next.
  const allText = messages.map(({ content }) => content).join('\n');
  const { commands, failures } = summarizeToolResults(messages);
  const requests = extractRecentUserRequests(userTexts);
  const decisions = extractMatches(assistantText, DECISION_RE, limits.MAX_DECISIONS);
  const files = extractMatches(allText, FILE_PATH_RE, limits.MAX_TOUCHED_FILES);

  // An omitted value keeps the remembered one, so a refresh after an ordinary run doesn't forget
  // when the last compaction took place.
  const lastSourceMessageId = input.sourceMessageId ?? previous?.lastSourceMessageId;
  const lastCompactedAt = input.compactedAt ?? previous?.lastCompactedAt;
  const currentObjective = findLatestUserObjective(userTexts, previous?.currentObjective);
  // Optional fields are left out instead of being set to undefined. The compaction time is
  // compared with undefined, so a time of 0 would be kept.
  return {
    version: 1,
    sessionId,
    revision: (previous?.revision ?? 0) + 1,
    updatedAt: now,
    lastSource: source,
    ...(lastSourceMessageId && { lastSourceMessageId }),
    ...(lastCompactedAt !== undefined && { lastCompactedAt }),
    ...(currentObjective && { currentObjective }),
    recentUserRequests: mergeChronologicalStrings(
      requests,
      previous?.recentUserRequests,
      limits.MAX_RECENT_USER_REQUESTS,
      limits.MAX_RECENT_USER_REQUEST_CHARS,
    ),
    userConstraints: mergeStrings(
      extractMatches(userText, CONSTRAINT_RE, limits.MAX_USER_CONSTRAINTS),
      previous?.userConstraints,
      limits.MAX_USER_CONSTRAINTS,
    ),
    decisions: mergeStrings(decisions, previous?.decisions, limits.MAX_DECISIONS),
    completedFacts: mergeStrings(
      extractCompletedFacts(assistantText),
      previous?.completedFacts,
      limits.MAX_COMPLETED_FACTS,
    ),
    recentActions: mergeStrings(decisions, previous?.recentActions, limits.MAX_RECENT_ACTIONS),
    touchedFiles: mergeFiles(
      files.map(path => ({ path })),
      previous?.touchedFiles,
    ),
    keySymbols: previous?.keySymbols?.slice(0, limits.MAX_KEY_SYMBOLS) ?? [],
    verification: mergeStrings(commands, previous?.verification, limits.MAX_VERIFICATION),
    nextSteps: mergeStrings(
      extractMatches(allText, NEXT_STEP_RE, limits.MAX_NEXT_STEPS),
      previous?.nextSteps,
      limits.MAX_NEXT_STEPS,
    ),
    recentFailures: mergeFailures(failures, previous?.recentFailures),
    activeCapabilities: mergeCapabilities(extractCapabilities(messages), previous?.activeCapabilities),
    openQuestions: mergeChronologicalStrings(
      requests.filter(request => /[?？]/.test(request)),
      previous?.openQuestions,
      limits.MAX_OPEN_QUESTIONS,
    ),
  };
}
