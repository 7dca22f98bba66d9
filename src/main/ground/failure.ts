import type { IpcFailure } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';

/** Returns the failure record of a request, with the error's message if there is one. */
export function failure(error: unknown, otherwise: string): IpcFailure {
  return { success: false, error: errorText(error, otherwise) };
}
