/** Resolves as soon as one of the signals is aborted. */
export function aborted(...signals: AbortSignal[]): Promise<void> {
  return new Promise(resolve => {
    const any = AbortSignal.any(signals);
    if (any.aborted) resolve();
    else any.addEventListener('abort', () => resolve(), { once: true });
  });
}
