/** The middle of several measurements; odd ones out do not count. */
export function median(values) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
}

/**
 * Measures the program and the bare alternative by turns, so that both meet the same moods of the machine, and prints
 * how many times as much the program takes. The exit code tells when it is above the limit.
 */
export async function compare({ name, unit = 'ms', limit, rounds = 7, ours, bare }) {
  const results = { ours: [], bare: [] };
  await ours();
  await bare();
  for (let round = 0; round < rounds; round++) {
    results.ours.push(await ours());
    results.bare.push(await bare());
  }
  const [mine, other] = [median(results.ours), median(results.bare)];
  const ratio = mine / other;
  const verdict = ratio <= limit ? 'ok' : 'TOO MUCH';
  console.log(
    `${name}: ${mine.toFixed(1)} ${unit}, bare ${other.toFixed(1)} ${unit}, ${ratio.toFixed(2)} times (at most ${limit}): ${verdict}`,
  );
  if (ratio > limit) process.exitCode = 1;
}

/** Prints a figure that has no bare alternative. The exit code tells when it misses its mark. */
export function mark(name, value, { unit, most = Number.POSITIVE_INFINITY, least = Number.NEGATIVE_INFINITY }) {
  const isReached = value <= most && value >= least;
  const limit = least > Number.NEGATIVE_INFINITY ? `at least ${least}` : `at most ${most}`;
  console.log(`${name}: ${Number(value.toFixed(2))} ${unit} (${limit}): ${isReached ? 'ok' : 'MISSED'}`);
  if (!isReached) process.exitCode = 1;
}

export async function timed(run) {
  const started = performance.now();
  await run();
  return performance.now() - started;
}
