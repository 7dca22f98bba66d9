/** Fails with this message when the work takes too long. The work goes on, but its outcome is ignored. */
export async function withTimeLimit<Result>(work: Promise<Result>, limitMs: number, message: string): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const expired = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(message)), limitMs);
  });
  try {
    return await Promise.race([work, expired]);
  } finally {
    clearTimeout(timer);
  }
}
