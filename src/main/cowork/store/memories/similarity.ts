/*
 * Compares memory texts and picks the better wording of two. Texts are first reduced to keys
 * without their subject, and the score of two keys is the highest of three measures: containment,
 * shared words and shared character pairs. Callers treat a score from
 * MEMORY_NEAR_DUPLICATE_MIN_SCORE upwards as the same fact. The choice of wording works on the
 * readable text instead of the key.
 */
import { normalizeMemoryMatchKey } from '@main/storage';
import { collapseWhitespace, truncateText } from '@shared/cowork/text';

const MEMORY_TEXT_MAX_CHARS = 360;
export const MEMORY_NEAR_DUPLICATE_MIN_SCORE = 0.82;

/**
 * Longer forms stand before their own beginnings, or "i am a nurse" would lose just "i" and keep
 * "am".
 */
const ENGLISH_SUBJECTS = /^(?:the user|user|i am|i m|i|my|me)\s+/;
const CHINESE_SUBJECTS = /^(?:该用户|这个用户|用户|本人|我的|我们|咱们|咱|我|你的|你)\s*/;

export function normalizeMemoryText(text: string): string {
  return truncateText(collapseWhitespace(text), MEMORY_TEXT_MAX_CHARS);
}

/** Removes the subject, so that "I like tea" and "The user likes tea" are equal. */
export function normalizeMemorySemanticKey(text: string): string {
  return collapseWhitespace(normalizeMemoryMatchKey(text).replace(ENGLISH_SUBJECTS, '').replace(CHINESE_SUBJECTS, ''));
}

/** Returns the similarity of two keys, from 0 to 1. */
export function scoreMemorySimilarity(left: string, right: string): number {
  if (!left || !right) return 0;
  const [a, b] = [withoutWhitespace(left), withoutWhitespace(right)];
  // Keys that differ in spacing alone count as equal, so 喝 茶 and 喝茶 score 1.
  if (left === right || (a !== '' && a === b)) return 1;
  return Math.max(scorePhrase(a, b), scoreTokenOverlap(left, right), scoreCharacterBigramDice(a, b));
}

/** Returns the better wording of two equivalent texts. */
export function choosePreferredMemoryText(current: string, incoming: string): string {
  const [old, fresh] = [normalizeMemoryText(current), normalizeMemoryText(incoming)];
  if (!old || !fresh) return old || fresh;
  // 用户喜欢喝绿茶 scores 7 - 12 = -5 and 我喜欢喝绿茶 scores 6 + 4 = 10, so the first-person wording wins
  // although it is shorter.
  const gain = scoreMemoryTextQuality(fresh) - scoreMemoryTextQuality(old);
  if (Math.abs(gain) > 1) return gain > 0 ? fresh : old;
  return fresh.length >= old.length ? fresh : old;
}

function scoreMemoryTextQuality(text: string): number {
  let score = text.length;
  if (/^(?:该用户|这个用户|用户)/.test(text)) score -= 12;
  if (/^(?:the user|user)\b/i.test(text)) score -= 12;
  if (text.startsWith('我')) score += 4;
  if (/^(?:i|i am|i'm|my)\b/i.test(text)) score += 4;
  return score;
}

function scorePhrase(a: string, b: string): number {
  const [shorter, longer] = a.length <= b.length ? [a, b] : [b, a];
  return shorter !== '' && longer.includes(shorter) ? shorter.length / longer.length : 0;
}

function scoreTokenOverlap(left: string, right: string): number {
  const [a, b] = [left.split(/\s+/).filter(Boolean), right.split(/\s+/).filter(Boolean)];
  const smaller = Math.min(a.length, b.length);
  // Dividing by the shorter list ignores added words: "likes tea" shares 2 of its 2 words with
  // "likes green tea" and scores 1.
  return smaller === 0 ? 0 : countShared(a, b) / smaller;
}

function scoreCharacterBigramDice(a: string, b: string): number {
  const [left, right] = [bigrams(a), bigrams(b)];
  if (left.length === 0 || right.length === 0) return 0;
  // "night" and "nacht" have four pairs each and share "ht", which gives 2 * 1 / 8 = 0.25.
  return (2 * countShared(left, right)) / (left.length + right.length);
}

function bigrams(text: string): string[] {
  if (text.length < 2) return text ? [text] : [];
  return Array.from({ length: text.length - 1 }, (_, index) => text.slice(index, index + 2));
}

/** Counts the common elements of two lists, including repetitions. */
function countShared(left: string[], right: string[]): number {
  const counts = new Map<string, number>();
  for (const item of left) counts.set(item, (counts.get(item) ?? 0) + 1);
  let shared = 0;
  for (const item of right) {
    const count = counts.get(item) ?? 0;
    if (count === 0) continue;
    // Uses up one occurrence, so a repeated item can't count more often than the left list holds
    // it.
    counts.set(item, count - 1);
    shared++;
  }
  return shared;
}

function withoutWhitespace(text: string): string {
  return text.replace(/\s+/g, '');
}
