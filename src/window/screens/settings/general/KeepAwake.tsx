/*
 * Connects the switch for preventing sleep with the desktop bridge. Reading gives the state or
 * undefined, and writing gives success together with a text for the user.
 */
import { t } from '@window/services/i18n';
import { type SystemAnswer, SystemSwitch } from './SystemSwitch';

export function KeepAwake() {
  return (
    <SystemSwitch
      name="preventSleep"
      label={t('preventSleep')}
      hint={t('preventSleepHint')}
      read={async () => {
        const answer = await window.desktopBridge.preventSleep.get();
        return answer.success ? answer.enabled : undefined;
      }}
      write={setPreventSleep}
    />
  );
}

async function setPreventSleep(wanted: boolean): Promise<SystemAnswer> {
  try {
    const answer = await window.desktopBridge.preventSleep.set(wanted);
    // The text is filled in even on success, so success has to be looked at first.
    return { success: answer.success, problem: (!answer.success && answer.error) || t('preventSleepUpdateFailed') };
  } catch (error) {
    console.error('[Renderer][Settings] failed to update prevent-sleep setting:', error);
    // A rejected request becomes an ordinary failure, so the caller needs no catch.
    return { success: false, problem: t('preventSleepUpdateFailed') };
  }
}
