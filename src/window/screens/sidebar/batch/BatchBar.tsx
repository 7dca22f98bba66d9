/*
 * Renders the controls of a batch deletion: select all, cancel, delete and the confirmation
 * dialog. It keeps no state of its own; the selection arrives as batch, the tasks on offer as
 * selectable, and the dialog passes selectable back when it is confirmed or cancelled.
 */
import { t } from '@window/services/i18n';
import { Button, ConfirmDialog, TickBox } from '@window/widgets';
import type { AgentSidebarBatchItem, BatchSelection } from './useBatchSelection';

interface BatchBarProps {
  batch: BatchSelection;
  selectable: readonly AgentSidebarBatchItem[];
}

/** Stands under the tree while tasks are being chosen. */
export function BatchBar({ batch, selectable }: BatchBarProps) {
  // Counts only keys still on offer: with three selected and one of those tasks gone from the
  // list, this gives 2, as many as deleteSelected would send.
  const count = selectable.filter(({ key }) => batch.selectedKeys.includes(key)).length;
  // Without the first check an empty list would tick the box, as 0 equals 0.
  const hasAll = count > 0 && count === selectable.length;
  return (
    <div className="flex flex-col gap-2 border-t py-2">
      <button
        type="button"
        aria-pressed={hasAll}
        onClick={() => batch.select(hasAll ? [] : selectable.map(({ key }) => key))}
        className="flex h-8 items-center gap-2 rounded-md px-2 text-left hover:bg-surface-hover"
      >
        <TickBox isTicked={hasAll} />
        {t('batchSelectAll')}
      </button>
      <div className="grid grid-cols-2 gap-2">
        <Button size="small" onClick={batch.leave}>
          {t('cancel')}
        </Button>
        <Button size="small" look="danger" disabled={count === 0} onClick={batch.confirm}>
          {count > 0 ? t('batchDelete', { count }) : t('taskDelete')}
        </Button>
      </div>
      {batch.isConfirming && (
        <ConfirmDialog
          title={t('batchDeleteTitle', { count })}
          message={t('batchDeleteMessage')}
          confirmLabel={t('taskDelete')}
          isDangerous
          onConfirm={() => batch.deleteSelected(selectable)}
          onCancel={() => batch.cancel(selectable)}
        />
      )}
    </div>
  );
}
