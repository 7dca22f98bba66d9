/*
 * Asks the agent service to repair the gateway's state, reports the result to analytics and picks
 * the text for the user. A thrown error is turned into an answer like any other, so both paths
 * share the same reporting and message.
 */
import { OpenClawGatewayRepairErrorCode, type OpenClawGatewayRepairResult } from '@shared/openclawEngine/records';
import { reportAnalytics } from '../analytics';
import { coworkService } from '../cowork';
import { t } from '../i18n';

type RepairAnswer = Partial<Omit<OpenClawGatewayRepairResult, 'status'>>;

/** Repairs the runtime's state. Returns whether that worked, with a message for the user. */
export async function repairEngine(source: string): Promise<{ success: boolean; message: string }> {
  let answer: RepairAnswer;
  try {
    answer = await coworkService.repairOpenClawGatewayState();
  } catch (error) {
    console.error('Failed to repair gateway state:', error);
    // Something thrown that is not an Error leaves `error` undefined, which leads to the general
    // failure text.
    answer = { error: error instanceof Error ? error.message : undefined };
  }
  // An answer without `success` counts as a failure.
  const { success = false, errorCode = 'unknown' } = answer;
  reportAnalytics({
    action: 'vudizizad_agent_engine_maintenance_action',
    actionType: 'repair_gateway_state',
    result: success ? 'success' : 'failed',
    errorCode: success ? undefined : errorCode,
    source,
  });
  return { success, message: resolveOpenClawRepairMessage(answer) };
}

/**
 * The two known codes win over the error's own text, and an error of spaces only counts as
 * missing.
 */
export function resolveOpenClawRepairMessage({ success, backupPath, error, errorCode }: RepairAnswer): string {
  if (success) return t(backupPath ? 'openClawRepairSuccess' : 'openClawRepairSuccessNoBackup');
  if (errorCode === OpenClawGatewayRepairErrorCode.Busy) return t('openClawRepairBusyError');
  if (errorCode === OpenClawGatewayRepairErrorCode.ConfigApplyPending)
    return t('openClawRepairConfigApplyPendingError');
  return error?.trim() || t('openClawRepairFailed');
}
