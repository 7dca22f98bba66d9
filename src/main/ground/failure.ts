import type { IpcFailure } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';

/** What went wrong as a request's answer: the error's own message, else the given one. */
export function failure(error: unknown, otherwise: string): IpcFailure {
  return { success: false, error: errorText(error, otherwise) };
}
