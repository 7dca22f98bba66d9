const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });
const MAX_WORDS = 24;

/** Returns the distinct words of a question in any language, without single letters. */
export function wordsOf(question: string): string[] {
  const words = [...segmenter.segment(question.toLowerCase())]
    .filter(({ isWordLike }) => isWordLike)
    .map(({ segment }) => segment);
  const distinct = [...new Set(words)];
  const telling = distinct.filter(word => [...word].length > 1);
  return (telling.length ? telling : distinct).slice(0, MAX_WORDS);
}
