/*
 * Shows the shortcut commands by group and lets the user change or clear each one. The values are
 * the stored settings with the unsaved edits of this page on top. A new value goes from its row to
 * handleShortcutChange, which refuses it if another command has the same keys and otherwise adds
 * it to the edits. After a save, reportShortcutSettings gets the settings from before and after.
 */
import { defaultShortcuts, type ShortcutAction } from '@shared/app/shortcuts';
import { t } from '@window/services/i18n';
import { SHORTCUT_COMMAND_GROUPS, SHORTCUT_COMMANDS, type ShortcutCommand } from '@window/services/shortcuts/commands';
import { findConflictingAction } from '@window/services/shortcuts/conflicts';
import { formatShortcutForDisplay } from '@window/services/shortcuts/display';
import { IconButton, SettingRow } from '@window/widgets';
import { X } from 'lucide-react';
import { useRef } from 'react';
import { useSettingsDialog } from '../page';
import { useAppSettings } from '../useStoredSettings';
import { reportShortcutSettings } from './reportShortcutSettings';
import { SendShortcutSelect } from './SendShortcutSelect';
import { ShortcutRecorder } from './ShortcutRecorder';

const labelOf = ({ labelKey, params }: ShortcutCommand) => t(labelKey, params);

export function ShortcutsPage() {
  const { pages, notify, clearBanners } = useSettingsDialog();
  // The defaults stand in for a missing record only. If the record exists but lacks a command,
  // that row shows no shortcut.
  const [{ shortcuts = defaultShortcuts }, change] = useAppSettings(reportShortcutSettings);

  const handleShortcutChange = (action: ShortcutAction, value: string) => {
    const shortcut = value.trim();
    const isMac = window.desktopBridge.platform === 'darwin';
    // The comparison includes unsaved edits, so keys just taken from one command are free for
    // another at once.
    const other = findConflictingAction(action, shortcut, shortcuts, { isMac });
    if (other) {
      // The conflict may be with an action that has no entry in the map; the message then names
      // the action itself.
      const command = SHORTCUT_COMMANDS.get(other);
      notify(
        t('shortcutConflict', {
          0: formatShortcutForDisplay(shortcut, { isMac }),
          1: command ? labelOf(command) : other,
        }),
      );
      // Nothing was changed, so the row keeps its previous shortcut.
      return;
    }
    clearBanners();
    // The whole record is passed on, because an edit replaces a top-level setting as a unit: the
    // changed action alone would drop all other shortcuts.
    change({ shortcuts: { ...shortcuts, [action]: shortcut } });
  };

  // In groups that open settings, a command is left out if no page of the dialog lists its action.
  // Other groups are shown in full.
  return SHORTCUT_COMMAND_GROUPS.map(({ titleKey, commands, opensSettings }) => (
    <section key={titleKey} aria-label={t(titleKey)} className="pt-3 pb-2">
      <h4 className="font-medium text-text-secondary">{t(titleKey)}</h4>
      <div className="divide-y">
        {commands
          .filter(({ action }) => !opensSettings || pages.some(({ shortcuts }) => shortcuts.includes(action)))
          .map(command => (
            <ShortcutRow
              key={command.action}
              command={command}
              value={shortcuts[command.action] ?? ''}
              onChange={value => handleShortcutChange(command.action, value)}
            />
          ))}
      </div>
    </section>
  ));
}

interface ShortcutRowProps {
  command: ShortcutCommand;
  value: string;
  onChange(value: string): void;
}

/**
 * Commands of the kind "send" choose from a fixed list, the others record keys. Without a value,
 * an empty span holds the place of the clear button.
 */
function ShortcutRow({ command, value, onChange }: ShortcutRowProps) {
  const label = labelOf(command);
  const row = useRef<HTMLDivElement>(null);
  // The focus moves to the first button of the row before the value changes, while the pressed
  // button still exists.
  const clear = () => {
    row.current?.querySelector('button')?.focus(); // this one disappears with the value
    onChange('');
  };
  return (
    <div ref={row} className="group">
      <SettingRow label={label} hint={t(command.descriptionKey, command.params)}>
        <div className="flex items-center gap-1">
          {command.kind === 'send' ? (
            <SendShortcutSelect value={value} onChange={onChange} />
          ) : (
            <ShortcutRecorder label={label} value={value} onChange={onChange} />
          )}
          {value ? (
            <IconButton label={t('shortcutClear')} size="small" onClick={clear}>
              <X size={14} />
            </IconButton>
          ) : (
            <span className="size-7" />
          )}
        </div>
      </SettingRow>
    </div>
  );
}
