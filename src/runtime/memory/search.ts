import { EMBEDDING_TIMEOUT_MS, type Embeddings, embed, isResting, letRest } from './embeddings';
import type { FoundPassage, MemoryIndex } from './MemoryIndex';

const BEST = 8;
/** So many passages get their vectors with one search; the rest follow with the next ones. */
const PER_REQUEST = 128;
const MAX_REQUESTS = 16;
/** Below it, two texts have nothing to do with each other. */
const LEAST_SCORE = 0.05;

/** The passages that answer a question best. */
export async function searchMemory(
  index: MemoryIndex,
  question: string,
  embeddings: Embeddings | undefined,
  stopped: AbortSignal,
): Promise<FoundPassage[]> {
  const scores = index.scoreByWords(question);
  const asked = embeddings && !isResting(embeddings) && (await vectorOf(question, index, embeddings, stopped));
  if (embeddings && asked) {
    for (const [id, vector] of index.vectors()) {
      const words = scores.get(id) ?? 0;
      scores.set(id, embeddings.weight * Math.max(0, product(asked, vector)) + (1 - embeddings.weight) * words);
    }
  }
  return (
    [...scores]
      .filter(([, score]) => score >= LEAST_SCORE)
      // Of two that answer alike, the later one.
      .sort(([a, scoreA], [b, scoreB]) => scoreB - scoreA || b - a)
      .slice(0, BEST)
      .map(([id]) => index.get(id))
  );
}

/** Also has vectors made for what has none yet, as far as the time goes. */
async function vectorOf(question: string, index: MemoryIndex, service: Embeddings, stopped: AbortSignal) {
  const signal = AbortSignal.any([stopped, AbortSignal.timeout(EMBEDDING_TIMEOUT_MS)]);
  let asked: Float32Array | undefined;
  try {
    asked = (await embed(service, [question], signal))[0]!;
    const [first] = index.vectors();
    if (first && first[1].length !== asked.length) index.dropVectors();
    for (let count = 0; count < MAX_REQUESTS; count++) {
      const missing = index.withoutVector(PER_REQUEST);
      if (!missing.length) break;
      const texts = missing.map(({ text }) => text);
      const vectors = await embed(service, texts, signal);
      index.keepVectors(new Map(missing.map(({ id }, at) => [id, vectors[at]!])));
    }
  } catch (error) {
    // With many new notes the time may well run out; what is missing comes with the next search.
    const onlyLate = asked && signal.aborted;
    if (!stopped.aborted && !onlyLate) letRest(service, error);
  }
  return asked;
}

function product(a: Float32Array, b: Float32Array): number {
  let sum = 0;
  for (let at = 0; at < a.length; at++) sum += a[at]! * b[at]!;
  return sum;
}
