import type { IpcFailure } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';
import { coworkBridge } from '../bridge';

type Options = Record<string, unknown>;

// Exports of a conversation's picture and diagnostics. They never throw; a failure is part of the answer.

export const exportSessionResultImage = (options: Options) =>
  ask(coworkBridge().exportResultImage, options, 'Cowork export API not available', 'Failed to export session image');

export const captureSessionImageChunk = (options: Options) =>
  ask(
    coworkBridge().captureImageChunk,
    options,
    'Cowork capture API not available',
    'Failed to capture session image chunk',
  );

export const saveSessionResultImage = (options: Options) =>
  ask(coworkBridge().saveResultImage, options, 'Cowork save image API not available', 'Failed to save session image');

export const exportSessionDiagnostics = (options: Options) =>
  ask(
    coworkBridge().exportSessionDiagnostics,
    options,
    'Cowork diagnostics export API not available',
    'Failed to export session diagnostics',
  );

async function ask<Answer>(
  request: ((options: Options) => Promise<Answer>) | undefined,
  options: Options,
  unavailable: string,
  failed: string,
): Promise<Answer | IpcFailure> {
  if (!request) return { success: false, error: unavailable };
  try {
    return (await request(options)) ?? { success: false, error: failed };
  } catch (error) {
    return { success: false, error: errorText(error, failed) };
  }
}
