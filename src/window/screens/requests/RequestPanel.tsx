import { t } from '@window/services/i18n';
import { isTextEditingActive } from '@window/services/shortcuts/textEditing';
import { focusComposerIfNothingElse } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { classNames, IconButton, Modal, useDialogFocus } from '@window/widgets';
import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

/** A key or click within this time after the dialog opened was meant for what was there before. */
const REACTION_MS = 400;

interface RequestPanelProps {
  title: ReactNode;
  /** The task that asks, when another one is on screen. */
  taskTitle?: string;
  /** Position among several questions, say. */
  status?: ReactNode;
  actions: ReactNode;
  /** What happens if the user does not answer. */
  note?: string;
  onMinimize(): void;
  /** Ctrl or Cmd with Enter. */
  onApprove(): void;
  /** Enter also approves, once an option is chosen. */
  hasChoice?: boolean;
  /** The option with this number, counted from 1. */
  onChooseNumber?(number: number): void;
  children?: ReactNode;
}

/** Dialog frame of all requests. No answer is focused at first. Escape and a click on the backdrop minimise it. */
export function RequestPanel({
  title,
  taskTitle,
  status,
  actions,
  note,
  onMinimize,
  onApprove,
  hasChoice = false,
  onChooseNumber,
  children,
}: RequestPanelProps) {
  const titleId = useId();
  const panelRef = useDialogFocus<HTMLDivElement>(onMinimize);
  useEffect(() => focusComposerIfNothingElse, []);
  const [wasTyping] = useState(isTextEditingActive);
  const [openedAt] = useState(() => performance.now());
  const lastKeyAt = useRef(openedAt);

  /** Else a double click on an answer would also answer the next request, which takes the place of this one. */
  const onClickCapture = (event: MouseEvent) => {
    const isByKeyboard = event.detail === 0;
    if (!isByKeyboard && performance.now() < openedAt + REACTION_MS) event.stopPropagation();
  };

  const onKeyDownCapture = (event: KeyboardEvent) => {
    if (performance.now() >= lastKeyAt.current + REACTION_MS) return;
    lastKeyAt.current = performance.now();
    event.stopPropagation();
    // Closing the dialog returns the focus to the text field, and the browser then types this very key there.
    if (wasTyping) flushSync(() => store.dispatch(coworkSlice.actions.postponePermission()));
    if (!wasTyping || !isTextEditingActive()) event.preventDefault();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const hasControl = event.ctrlKey || event.metaKey;
    if (event.key === 'Enter' && hasControl) {
      event.preventDefault();
      if (!event.repeat) onApprove();
      return;
    }
    // On an option that is not chosen, Enter chooses it.
    const isOption = event.target instanceof HTMLButtonElement && event.target.getAttribute('aria-pressed') === 'true';
    if (event.key === 'Enter' && hasChoice && (isOption || event.target === panelRef.current)) {
      event.preventDefault();
      if (!event.repeat) onApprove();
      return;
    }
    const isTyping = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement;
    if (!onChooseNumber || isTyping || hasControl || event.altKey || !/^[1-9]$/.test(event.key)) return;
    event.preventDefault();
    if (!event.repeat) onChooseNumber(Number(event.key));
  };

  return (
    <Modal onClose={onMinimize} className="flex max-h-full max-w-full">
      <div
        ref={panelRef}
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        onClickCapture={onClickCapture}
        onKeyDownCapture={onKeyDownCapture}
        onKeyDown={onKeyDown}
        className={classNames(
          'flex max-h-full w-[34rem] max-w-full flex-col rounded-xl bg-surface-raised',
          'shadow-floating outline-none animate-grow',
        )}
      >
        <header className="flex items-start gap-3 px-5 pt-4 pb-3">
          <div className="min-w-0 flex-1">
            {taskTitle && (
              <p className="truncate text-small text-text-muted">{t('requestOfTask', { title: taskTitle })}</p>
            )}
            <h2 id={titleId} className="text-title font-semibold wrap-anywhere">
              {title}
            </h2>
          </div>
          {status && <span className="pt-0.5 text-small text-text-muted tabular-nums">{status}</span>}
          <IconButton label={t('requestMinimize')} onClick={onMinimize} size="small" className="-mr-1.5">
            <ChevronDown size={16} />
          </IconButton>
        </header>
        <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-5 pb-5">
          {children}
          {note && <p className="text-small text-text-muted">{note}</p>}
        </div>
        <footer className="flex flex-wrap justify-end gap-2 border-t px-5 py-3">{actions}</footer>
      </div>
    </Modal>
  );
}
