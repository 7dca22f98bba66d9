import { t } from '@window/services/i18n';
import { formatShortcutForDisplay } from '@window/services/shortcuts/display';
import { formatShortcutFromEvent } from '@window/services/shortcuts/recording';
import { Button, classNames, IconButton, Tooltip } from '@window/widgets';
import { Pencil } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

interface ShortcutRecorderProps {
  value: string;
  /** Names the command. */
  label: string;
  /** An empty text stands for no shortcut. */
  onChange(value: string): void;
}

/** Shows a shortcut, and takes the next keys that are pressed as the new one. */
export function ShortcutRecorder({ value, label, onChange }: ShortcutRecorderProps) {
  const [isRecording, setIsRecording] = useState(false);
  const editButton = useRef<HTMLButtonElement>(null);
  const isMac = window.desktopBridge.platform === 'darwin';

  const finish = () => {
    // Its button only comes back now, and the user goes on from there.
    flushSync(() => setIsRecording(false));
    editButton.current?.focus();
  };
  const record = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Escape') return finish();
    const isCleared = event.key === 'Delete' || event.key === 'Backspace';
    const shortcut = isCleared ? '' : formatShortcutFromEvent(event, { isMac });
    if (shortcut === undefined) return;
    finish();
    onChange(shortcut);
  };

  if (isRecording) return <RecordingField onKey={record} onCancel={finish} onLeave={() => setIsRecording(false)} />;
  const text = formatShortcutForDisplay(value, { isMac }) || t('shortcutNotSet');
  return (
    <>
      <IconButton
        ref={editButton}
        label={t('shortcutEditCommand', { command: label })}
        size="small"
        className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"
        onClick={() => setIsRecording(true)}
      >
        <Pencil size={14} />
      </IconButton>
      <Tooltip content={text}>
        <span
          className={classNames(
            'max-w-40 truncate rounded-md px-2 py-1 text-small',
            value ? 'bg-surface-hover font-medium' : 'text-text-muted',
          )}
        >
          {text}
        </span>
      </Tooltip>
    </>
  );
}

interface RecordingFieldProps {
  onKey(event: KeyboardEvent): void;
  onCancel(): void;
  /** For a press elsewhere, which also moves the focus. */
  onLeave(): void;
}

function RecordingField({ onKey, onCancel, onLeave }: RecordingFieldProps) {
  const field = useRef<HTMLSpanElement>(null);
  const latestOnLeave = useRef(onLeave);
  latestOnLeave.current = onLeave;

  useEffect(() => {
    field.current?.querySelector('button')?.focus();
    const onPress = ({ target }: MouseEvent) => {
      if (!field.current?.contains(target as Node)) latestOnLeave.current();
    };
    // Captured, because dialogs keep presses to themselves.
    document.addEventListener('mousedown', onPress, { capture: true });
    return () => document.removeEventListener('mousedown', onPress, { capture: true });
  }, []);

  return (
    <span ref={field} className="flex gap-1">
      {/* Captured, because the settings would close at Escape before the event comes back up. */}
      <Button size="small" data-shortcut-input="true" onKeyDownCapture={onKey} className="border-primary">
        {t('shortcutPressShortcut')}
      </Button>
      <Button size="small" look="quiet" data-shortcut-input="true" onClick={onCancel}>
        {t('cancel')}
      </Button>
    </span>
  );
}
