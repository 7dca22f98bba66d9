/*
 * Draws a round cross in the upper right corner; it is placed absolutely, so the parent must be
 * positioned, as both cards are.
 */
import { t } from '@window/services/i18n';
import { X } from 'lucide-react';

export function RemoveButton({ onClick }: { onClick(): void }) {
  return (
    <button
      type="button"
      aria-label={t('coworkAttachmentRemove')}
      title={t('coworkAttachmentRemove')}
      onClick={onClick}
      className="absolute top-1 right-1 flex size-5 items-center justify-center rounded-full bg-foreground text-background opacity-80 transition-opacity hover:opacity-100"
    >
      <X size={12} />
    </button>
  );
}
