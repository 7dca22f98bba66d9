/*
 * Keeps whether the task search is open: a window event opens it, and closing or picking a task
 * ends it.
 */
import { CoworkUiEvent, onWindowEvent } from '@window/services/windowEvents';
import { useEffect, useState } from 'react';
import { handleSelectSession } from '../sidebar';
import { reportTaskSearchAction } from './analytics';
import { CoworkSearchModal } from './CoworkSearchModal';

/** Opens the task search for the sidebar's button and the shortcut. */
export function TaskSearch({ onShowCowork }: { onShowCowork(): void }) {
  const [isOpen, setOpen] = useState(false);
  // Subscribes once; what `onWindowEvent` returns serves as the cleanup.
  useEffect(
    () =>
      onWindowEvent(CoworkUiEvent.ShortcutSearch, () => {
        setOpen(true);
        reportTaskSearchAction('open');
      }),
    [],
  );
  // A closed search is unmounted, so each opening starts with an empty query.
  if (!isOpen) return null;
  const close = () => setOpen(false);
  return (
    <CoworkSearchModal
      onClose={close}
      onSelect={task => {
        close();
        void handleSelectSession(task, onShowCowork);
      }}
    />
  );
}
