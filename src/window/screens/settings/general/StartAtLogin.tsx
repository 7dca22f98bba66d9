import { AppSettingsAutoLaunchErrorCode } from '@shared/app/autoLaunch';
import { t } from '@window/services/i18n';
import { type SystemAnswer, SystemSwitch } from './SystemSwitch';

export function StartAtLogin() {
  return (
    <SystemSwitch
      name="autoLaunch"
      label={t('autoLaunch')}
      hint={t('autoLaunchHint')}
      read={async () => {
        const answer = await window.desktopBridge.autoLaunch.get();
        return answer.success ? answer.enabled : undefined;
      }}
      write={setAutoLaunch}
    />
  );
}

async function setAutoLaunch(wanted: boolean): Promise<SystemAnswer> {
  console.log(`[Renderer][Settings] updating auto-launch setting: requested=${wanted}`);
  try {
    const { success, enabled, error, errorCode } = await window.desktopBridge.autoLaunch.set(wanted);
    const outcome = `success=${success}, enabled=${enabled ?? 'unknown'}, error=${error ?? 'none'}`;
    console.log(`[Renderer][Settings] auto-launch setting answered: ${outcome}`);
    const message = getAutoLaunchErrorMessage(errorCode);
    return { success, enabled, problem: error ? t('labelled', { label: message, value: error }) : message };
  } catch (error) {
    console.error('[Renderer][Settings] failed to update auto-launch setting:', error);
    return { success: false, problem: t('autoLaunchUpdateFailed') };
  }
}

function getAutoLaunchErrorMessage(code?: AppSettingsAutoLaunchErrorCode): string {
  const needsApproval = code === AppSettingsAutoLaunchErrorCode.RequiresApproval;
  return t(needsApproval ? 'autoLaunchRequiresApproval' : 'autoLaunchUpdateFailed');
}
