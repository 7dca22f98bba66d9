/*
 * Draws a message as a bar, with optional actions beside it and a button to close it. It keeps no
 * state, so it stays until its owner stops drawing it.
 */
import { t } from '@window/services/i18n';
import { classNames, IconButton } from '@window/widgets';
import { CircleAlert, Info, X } from 'lucide-react';
import type { ReactNode } from 'react';

interface BannerProps {
  text: string;
  isError?: boolean;
  /** What the user can do about it. */
  children?: ReactNode;
  onClose(): void;
}

/** A message above the page, until it is closed. */
export function Banner({ text, isError, children, onClose }: BannerProps) {
  // The same flag picks icon, colour and role: an `alert` is announced at once, a `status` when
  // the screen reader is idle.
  const Icon = isError ? CircleAlert : Info;
  return (
    <div
      role={isError ? 'alert' : 'status'}
      className={classNames(
        'flex items-start gap-2.5 border-b py-2.5 pr-3 pl-5',
        isError ? 'bg-danger/8' : 'bg-primary/8',
      )}
    >
      <Icon size={16} className={classNames('mt-0.5 shrink-0', isError ? 'text-danger' : 'text-primary')} />
      <p className="min-w-0 flex-1 whitespace-pre-line wrap-anywhere">{text}</p>
      {children}
      <IconButton label={t('close')} size="small" onClick={onClose} className="-my-0.5">
        <X size={14} />
      </IconButton>
    </div>
  );
}
