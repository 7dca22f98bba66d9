/*
 * Offers the switch for starting at login. SystemSwitch reads and changes the state through the
 * bridge; this code adds a log line for each answered change and picks the failure message.
 */
import { AppSettingsAutoLaunchErrorCode } from '@shared/app/autoLaunch';
import { t } from '@window/services/i18n';
import { SystemSwitch } from './SystemSwitch';

export function StartAtLogin() {
  return (
    <SystemSwitch
      name="autoLaunch"
      label={t('autoLaunch')}
      // On Linux the window is shown as well.
      hint={window.desktopBridge.platform === 'linux' ? undefined : t('autoLaunchHint')}
      setting={{ get: window.desktopBridge.autoLaunch.get, set: setAutoLaunch }}
      describeFailure={answer => getAutoLaunchErrorMessage(answer?.errorCode)}
    />
  );
}

/**
 * Returns the answer untouched, since SystemSwitch needs its success, enabled and errorCode. A
 * rejected request is left to SystemSwitch too.
 */
async function setAutoLaunch(wanted: boolean) {
  const answer = await window.desktopBridge.autoLaunch.set(wanted);
  // The defaults serve the log line alone: a missing enabled is logged as 'unknown'.
  const { success, enabled = 'unknown', error = 'none' } = answer;
  const outcome = `success=${success}, enabled=${enabled}, error=${error}`;
  console.log(`[Renderer][Settings] updating auto-launch setting: requested=${wanted}, ${outcome}`);
  return answer;
}

/**
 * Without a code, as when the request itself has failed, the general message is used.
 */
function getAutoLaunchErrorMessage(code?: AppSettingsAutoLaunchErrorCode): string {
  const needsApproval = code === AppSettingsAutoLaunchErrorCode.RequiresApproval;
  return t(needsApproval ? 'autoLaunchRequiresApproval' : 'autoLaunchUpdateFailed');
}
