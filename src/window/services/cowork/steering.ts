/*
 * Sends a text into the running turn and mirrors its fate in the store. The steer is stored as
 * pending under the caller's id before the request, and the same id then carries it to accepted or
 * rejected. A missing API or blank text returns false before anything is stored; a refusal or a
 * thrown error returns false after the entry was marked rejected.
 */
import { type CoworkSteerRejectReason, CoworkSteerStatus } from '@shared/cowork/enums';
import { errorText } from '@shared/errorText';
import { store } from '@window/state/store';
import { t } from '../i18n';
import { showErrorToast, showToast } from '../windowEvents';
import { coworkBridge } from './bridge';
import { logDiagnostic } from './diagnostics';
import { coworkActions } from './sessionState';

interface SteerOptions {
  sessionId: string;
  clientSteerId: string;
  text: string;
}

/** Adds a text to the turn that is running now. True when the turn has taken it. */
export async function submitSteer(options: SteerOptions): Promise<boolean> {
  const { submitSteer: submit } = coworkBridge();
  if (!submit) {
    console.error('Cowork steer API not available');
    showToast(t('coworkSteerUnavailable'));
    return false;
  }
  const { sessionId, clientSteerId } = options;
  // Trimmed once for both uses: the stored entry and the request, where it overrides the text in
  // `options`.
  const text = options.text.trim();
  if (!text) return false;

  const now = Date.now();
  const status = CoworkSteerStatus.Pending;
  store.dispatch(
    coworkActions.addPendingSteer({ id: clientSteerId, sessionId, text, status, createdAt: now, updatedAt: now }),
  );
  logDiagnostic('debug', `submitting steer ${clientSteerId} for session ${sessionId}; chars=${text.length}`);
  try {
    const answer = await submit({ ...options, text });
    // Both conditions must hold. Success with any other status is handled as a refusal, so the
    // steer is not left pending once an answer is there.
    if (answer?.success && answer.status === CoworkSteerStatus.Accepted) {
      store.dispatch(
        coworkActions.updateSteerStatus({ sessionId, steerId: clientSteerId, status: CoworkSteerStatus.Accepted }),
      );
      logDiagnostic('debug', `steer ${clientSteerId} accepted for session ${sessionId}`);
      return true;
    }
    const error = answer?.error || t('coworkSteerRejected');
    reject(options, error, answer?.reason);
    logDiagnostic(
      'warn',
      `steer ${clientSteerId} rejected for session ${sessionId}; reason=${answer?.reason ?? 'unknown'}; error=${error}`,
    );
  } catch (failure) {
    const error = errorText(failure, 'Failed to submit steer input');
    // A thrown error brings no reject reason, so the entry gets the error text alone.
    reject(options, error);
    logDiagnostic('error', `steer ${clientSteerId} failed for session ${sessionId}; error=${error}`);
  }
  return false;
}

/** Moves the refused text to the queue above the composer, where the user can edit or resend it. */
function reject({ sessionId, clientSteerId }: SteerOptions, error: string, reason?: CoworkSteerRejectReason): void {
  const status = CoworkSteerStatus.Rejected;
  store.dispatch(coworkActions.updateSteerStatus({ sessionId, steerId: clientSteerId, status, error, reason }));
  showErrorToast(error);
}
