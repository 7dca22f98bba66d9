/*
 * Builds four export functions from one factory, which turns a missing bridge method, an empty
 * answer and a rejected request into the same failure record. Callers therefore need to check only
 * `success`.
 */
import type { ReceivedOf, SentOf } from '@shared/bridge/define';
import type { IpcFailure } from '@shared/bridge/result';
import type { cowork } from '@shared/cowork/bridge';
import { errorText } from '@shared/errorText';
import { coworkBridge } from '../bridge';

// Exports of a conversation's picture and diagnostics. They never throw; a failure is part of the answer.

type Members = typeof cowork;
type Export = 'exportResultImage' | 'captureImageChunk' | 'saveResultImage' | 'exportSessionDiagnostics';

/**
 * The name fixes the types of the options and the answer. The bridge is read on each call, not
 * when the module loads.
 */
const exporter =
  <Name extends Export>(name: Name, unavailable: string, failed: string) =>
  async (options: SentOf<Members[Name]>[0]): Promise<ReceivedOf<Members[Name]> | IpcFailure> => {
    // The cast ties the method to `Name`, which indexing the bridge does not do by itself, and
    // admits that it may be absent.
    const request = coworkBridge()[name] as
      | ((options: SentOf<Members[Name]>[0]) => Promise<ReceivedOf<Members[Name]>>)
      | undefined;
    if (!request) return { success: false, error: unavailable };
    try {
      // The `await` must stay inside the `try`; a promise returned directly would reject past the
      // `catch`.
      return (await request(options)) ?? { success: false, error: failed };
    } catch (error) {
      return { success: false, error: errorText(error, failed) };
    }
  };

export const exportSessionResultImage = exporter(
  'exportResultImage',
  'Cowork export API not available',
  'Failed to export session image',
);

export const captureSessionImageChunk = exporter(
  'captureImageChunk',
  'Cowork capture API not available',
  'Failed to capture session image chunk',
);

export const saveSessionResultImage = exporter(
  'saveResultImage',
  'Cowork save image API not available',
  'Failed to save session image',
);

export const exportSessionDiagnostics = exporter(
  'exportSessionDiagnostics',
  'Cowork diagnostics export API not available',
  'Failed to export session diagnostics',
);
