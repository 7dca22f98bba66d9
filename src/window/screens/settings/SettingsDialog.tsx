import { t } from '@window/services/i18n';
import { Dialog } from '@window/widgets';

export interface SettingsDialogProps {
  /** Key of the tab to show first. */
  initialTab?: string;
  /** Why the settings were opened, when the user did not ask for them. */
  notice?: string;
  onClose(): void;
}

export function SettingsDialog({ notice, onClose }: SettingsDialogProps) {
  return (
    <Dialog title={t('settings')} onClose={onClose} className="w-[52rem]">
      {notice}
    </Dialog>
  );
}
