import type { IpcFailure } from '@shared/bridge/result';

/** What went wrong as a request's answer: the error's own message, else the given one. */
export function failure(error: unknown, otherwise: string): IpcFailure {
  return { success: false, error: (error instanceof Error && error.message) || otherwise };
}
