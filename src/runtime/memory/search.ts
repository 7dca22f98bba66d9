import { EMBEDDING_TIMEOUT_MS, type Embeddings, embed, isResting, letRest } from './embeddings';
import type { FoundPassage, MemoryIndex } from './MemoryIndex';

const BEST = 8;
/** Some services accept no more texts at once. */
const PER_REQUEST = 100;
const MAX_REQUESTS = 16;
/** Texts with a lower score are considered unrelated. */
const LEAST_SCORE = 0.05;

/** Returns the passages that match the question best. */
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
  const best = [...scores]
    .filter(([, score]) => score >= LEAST_SCORE)
    // Later notes win with equal scores.
    .sort(([a, scoreA], [b, scoreB]) => scoreB - scoreA || b - a)
    .slice(0, BEST);
  return index.read(best.map(([id]) => id));
}

/** Also requests missing vectors, as far as time allows. */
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
    // With many new notes the time can run out. The rest follows with the next search.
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
