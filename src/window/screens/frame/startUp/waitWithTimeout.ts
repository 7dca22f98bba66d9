/** The operation goes on after the limit, but nobody waits for it any more. */
export async function waitWithTimeout<Result>(
  operation: Promise<Result>,
  limitMs: number,
  label: string,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`${label} did not finish within ${limitMs} ms`)), limitMs);
  });
  try {
    return await Promise.race([operation, limit]);
  } finally {
    clearTimeout(timer);
  }
}
