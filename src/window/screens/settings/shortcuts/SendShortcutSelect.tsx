/*
 * Offers the known send keys in a select, labelled for the platform. A stored value outside the
 * list appears as the placeholder, and one without a display text as "not set".
 */
import { t } from '@window/services/i18n';
import { SEND_KEY_OPTIONS } from '@window/services/shortcuts/commands';
import { formatShortcutForDisplay } from '@window/services/shortcuts/display';
import { Select } from '@window/widgets';

interface SendShortcutSelectProps {
  value: string;
  onChange(value: string): void;
}

export function SendShortcutSelect({ value, onChange }: SendShortcutSelectProps) {
  const isMac = window.desktopBridge.platform === 'darwin';
  // The inner "value" is the option's own and hides the prop, which is the stored key.
  const options = SEND_KEY_OPTIONS.map(({ value, label, macLabel }) => ({ value, label: isMac ? macLabel : label }));
  return (
    <Select<string>
      label={t('sendMessageShortcut')}
      // The list has no entry for other values, so they take the place of the missing choice.
      value={options.some(option => option.value === value) ? value : ''}
      placeholder={formatShortcutForDisplay(value, { isMac }) || t('shortcutNotSet')}
      options={options}
      onChange={onChange}
    />
  );
}
