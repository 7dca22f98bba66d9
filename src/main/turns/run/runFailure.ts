import { normalizeOpenClawSafeRuntimeErrorMetadata } from '@shared/cowork/errors/runtimeMetadata';
import { buildOpenClawRuntimeErrorDetail } from '../errors/errorDetail';
import { resolveOpenClawRuntimeErrorMessage } from '../errors/errorMessage';
import { resolveCurrentModelForSession } from '../model/modelSync';
import { t } from '../texts';
import type { Turns } from '../turns';
import type { TurnFailure } from './endTurn';

const IMAGE_HINT =
  '[Hint: If the model attempted to read an image file, this may be because the model does not support image input. Consider using a vision-capable model or avoid sending image files.]';

/** Describes the failure of a run, with a text for the user and the technical detail. */
export function describeRunFailure(
  turns: Turns,
  sessionId: string,
  told: unknown,
  record: unknown,
  { withImageHint = false } = {},
): TurnFailure {
  const raw = (typeof told === 'string' && told.trim()) || 'OpenClaw run failed';
  const metadata = normalizeOpenClawSafeRuntimeErrorMetadata(record);
  const { consumeRecentQuotaError = () => false, resolveModelSource } = turns.services;
  const message = resolveOpenClawRuntimeErrorMessage(raw, metadata, consumeRecentQuotaError);
  const text = withImageHint && /^400\b/.test(message) ? `${message}\n\n${IMAGE_HINT}` : message;
  const fallbackModelRef =
    turns.activeTurns.get(sessionId)?.model.trim() || resolveCurrentModelForSession(turns, sessionId);
  const detail = buildOpenClawRuntimeErrorDetail(raw, text, metadata, { fallbackModelRef, resolveModelSource });
  return { error: text, text, detail };
}

/** Errors of the link to the gateway, which users would not understand as they are. */
const LINK_FAILURE_RE =
  /gateway client|gateway request timeout|engine is not running|gateway (?:is stopped|exited|did not answer)/i;

/** Describes a failure before the run began. `error` stays as it is, because some listeners look for its words. */
export function describeOwnFailure(turns: Turns, error: string): TurnFailure {
  const { consumeRecentQuotaError = () => false } = turns.services;
  const text = resolveOpenClawRuntimeErrorMessage(error, undefined, consumeRecentQuotaError);
  const isUntold = text === error && LINK_FAILURE_RE.test(error);
  return { error, text: isUntold ? t('coworkErrorGatewayDisconnected') : text };
}
