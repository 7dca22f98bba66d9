import { t } from '@window/services/i18n';
import { focusComposerIfNothingElse } from '@window/services/windowEvents';
import { classNames, IconButton, Modal, useDialogFocus } from '@window/widgets';
import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from 'react';

/**
 * Keys are ignored until nothing was typed for this long, so a user who is still typing does not answer by accident.
 */
const DEAF_MS = 400;

interface RequestPanelProps {
  title: ReactNode;
  /** The task that asks, when another one is on screen. */
  taskTitle?: string;
  /** Position among several questions, say. */
  status?: ReactNode;
  actions: ReactNode;
  onMinimize(): void;
  /** Ctrl or Cmd with Enter. */
  onApprove(): void;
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
  onMinimize,
  onApprove,
  onChooseNumber,
  children,
}: RequestPanelProps) {
  const titleId = useId();
  const panelRef = useDialogFocus<HTMLDivElement>(onMinimize);
  useEffect(() => focusComposerIfNothingElse, []);
  const deafUntil = useRef(performance.now() + DEAF_MS);

  const onKeyDownCapture = (event: KeyboardEvent) => {
    if (performance.now() >= deafUntil.current) return;
    deafUntil.current = performance.now() + DEAF_MS;
    event.preventDefault();
    event.stopPropagation();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const hasControl = event.ctrlKey || event.metaKey;
    if (event.key === 'Enter' && hasControl) {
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
        <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-5 pb-5">{children}</div>
        <footer className="flex flex-wrap justify-end gap-2 border-t px-5 py-3">{actions}</footer>
      </div>
    </Modal>
  );
}
