import { t } from '@window/services/i18n';
import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classNames } from '../classNames';
import { IconButton } from '../controls/IconButton';
import { Modal } from './Modal';
import { useDialogFocus } from './useDialogFocus';

interface DialogProps {
  title: ReactNode;
  /** For Escape, the backdrop and the cross. */
  onClose(): void;
  /** For dialogs with text fields: a click on the backdrop does not close them, so no text is lost. */
  keepsOpen?: boolean;
  /** Buttons at the lower edge, the most important one last. */
  actions?: ReactNode;
  /** An alert asks for an answer before anything else can go on. */
  role?: 'dialog' | 'alertdialog';
  /** Width and height of the panel. */
  className?: string;
  children?: ReactNode;
}

export function Dialog({
  title,
  onClose,
  keepsOpen = false,
  actions,
  role = 'dialog',
  className = 'w-[30rem]',
  children,
}: DialogProps) {
  const titleId = useId();
  const panelRef = useDialogFocus<HTMLDivElement>(onClose);
  return (
    <Modal onClose={keepsOpen ? () => {} : onClose} className="flex max-h-full max-w-full">
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles know it */}
      <div
        ref={panelRef}
        role={role}
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className={classNames(
          'flex max-h-[calc(100dvh-2rem)] max-w-full flex-col rounded-xl bg-surface-raised shadow-floating outline-none animate-grow',
          className,
        )}
      >
        <header className="flex items-start gap-3 px-5 pt-4 pb-2">
          <h2 id={titleId} className="min-w-0 flex-1 text-title font-semibold wrap-anywhere">
            {title}
          </h2>
          <IconButton label={t('close')} onClick={onClose} size="small" className="-mr-1.5">
            <X size={16} />
          </IconButton>
        </header>
        <div className="min-h-0 flex-1 overflow-y-auto px-5 pb-5">{children}</div>
        {actions && <footer className="flex flex-wrap justify-end gap-2 border-t px-5 py-3">{actions}</footer>}
      </div>
    </Modal>
  );
}
