/*
 * Draws a card of fixed size for a file or folder: an icon, the name with an optional label before
 * it, and a line that tells the kind. Folders get their own icon and text, while files take both
 * from their extension.
 */
import { t } from '@window/services/i18n';
import { Folder } from 'lucide-react';
import { classNames } from '../classNames';
import { FileTypeIcon, getFileTypeInfo } from '../icons/fileTypes';
import type { AttachmentCardProps } from './AttachmentCard';
import { RemoveButton } from './RemoveButton';

export function FileCard({ attachment, label, onRemove }: AttachmentCardProps) {
  // The name may be cut off, so the card shows the path on hover; `onRemove` gets it as well.
  const { path, name, isDirectory } = attachment;
  return (
    <div
      title={path}
      className={classNames(
        'relative flex h-[68px] w-[220px] shrink-0 items-center gap-3 rounded-xl border bg-surface pl-3',
        onRemove ? 'pr-7' : 'pr-3',
      )}
    >
      {isDirectory ? (
        <Folder size={28} strokeWidth={1.5} className="shrink-0 text-text-secondary" />
      ) : (
        <FileTypeIcon fileName={name} className="size-7 shrink-0" />
      )}
      <div className="min-w-0">
        <div className="truncate">{label ? `${label} · ${name}` : name}</div>
        <div className="truncate text-small text-text-muted">
          {isDirectory ? t('folderAttachmentType') : getFileTypeInfo(name).label}
        </div>
      </div>
      {onRemove && <RemoveButton onClick={() => onRemove(path)} />}
    </div>
  );
}
