/*
 * Lists the steer messages of a session that are still waiting or were rejected, and lets the user
 * send, edit or delete them. Both lists come from the store by session id, rejected ones first,
 * and each item becomes a `QueueRow` that only draws and calls back. Sending goes to the cowork
 * service, by one of two calls depending on whether a turn is streaming. Deleting takes the item
 * out of its list, and editing does the same before its content goes into the draft.
 */
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { type CoworkPendingSteer, coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { Button, classNames, EditIcon, IconButton, ignoringDoubleClick } from '@window/widgets';
import { Clock, CornerDownRight, Trash2, TriangleAlert } from 'lucide-react';
import { replaceContent } from '../draft/draft';
import { log } from '../reports';

interface SteerQueueProps {
  sessionId: string;
  disabled: boolean;
  isRemoteManaged: boolean;
  /** Called after an item was moved back into the draft. */
  onEdit(): void;
}

/**
 * Names the list an item came from, which decides how its row looks and which action removes it.
 */
type Source = 'pending' | 'rejected';

/**
 * One shared empty array, because a selector that returned a new one each time would look changed
 * after every store update and render the queue again.
 */
const NONE: CoworkPendingSteer[] = [];
const { removePendingSteer, removeRejectedSteer } = coworkSlice.actions;

/** Messages that wait for the running turn, and those that it refused. */
export function SteerQueue({ sessionId, disabled, isRemoteManaged, onEdit }: SteerQueueProps) {
  const dispatch = useAppDispatch();
  const isRunning = useAppSelector(({ cowork }) => cowork.isStreaming);
  const rejected = useAppSelector(({ cowork }) => cowork.rejectedSteers[sessionId] ?? NONE);
  const pending = useAppSelector(({ cowork }) => cowork.pendingSteers[sessionId] ?? NONE);
  // Has to stay below the selectors, since hooks must run in the same order on every render.
  if (rejected.length + pending.length === 0) return null;

  const sendNow = ({ id, text }: CoworkPendingSteer) => {
    // The button is greyed out only for a remote managed session, so `disabled` has to be checked
    // here.
    if (disabled || isRemoteManaged) return;
    // Logs the length of the message, not its words.
    const item = `session=${sessionId}; id=${id}; chars=${text.length}.`;
    // While a turn is streaming, it must be interrupted to make way for this message. When idle,
    // the message can be submitted directly.
    if (isRunning) {
      log('debug', `interrupting active turn for queued steer follow-up; ${item}`, 'CoworkSteer');
      void coworkService.interruptForQueuedFollowUp(sessionId, id);
    } else {
      log('debug', `submitting queued follow-up from idle click; ${item}`, 'CoworkSteer');
      void coworkService.submitQueuedFollowUp(sessionId, id);
    }
  };
  const remove = (source: Source, steerId: string) =>
    dispatch((source === 'pending' ? removePendingSteer : removeRejectedSteer)({ sessionId, steerId }));
  const edit = (source: Source, item: CoworkPendingSteer) => {
    // The item leaves the queue before its content goes to the draft, so the same message can't
    // also be sent from the queue. Optional parts that are missing become empty lists.
    remove(source, item.id);
    replaceContent(sessionId, {
      text: item.text,
      attachments: item.attachments ?? [],
      snippets: item.selectedTextSnippets ?? [],
      annotations: item.browserAnnotations ?? [],
    });
    // Comes last, so the draft has been filled when the parent reacts.
    onEdit();
  };

  // Takes the list first and returns the function for `map`, so both lists share one way to build
  // rows.
  const rowOf = (source: Source) => (item: CoworkPendingSteer) => (
    <QueueRow
      key={item.id}
      item={item}
      isRejected={source === 'rejected'}
      isRunning={isRunning}
      canSend={!isRemoteManaged}
      onSend={() => sendNow(item)}
      onEdit={() => edit(source, item)}
      onDelete={() => remove(source, item.id)}
    />
  );
  return (
    <div className="mx-3 max-h-[min(10rem,15vh)] divide-y overflow-y-auto rounded-t-xl border border-b-0 bg-surface">
      {rejected.map(rowOf('rejected'))}
      {pending.map(rowOf('pending'))}
    </div>
  );
}

interface QueueRowProps {
  item: CoworkPendingSteer;
  isRejected: boolean;
  isRunning: boolean;
  canSend: boolean;
  onSend(): void;
  onEdit(): void;
  onDelete(): void;
}

function QueueRow({ item, isRejected, isRunning, canSend, onSend, onEdit, onDelete }: QueueRowProps) {
  // Counts the single marks over all entries: two entries with 2 and 1 annotations give 3.
  const marks = (item.browserAnnotations ?? []).flatMap(({ annotations }) => annotations).length;
  // The first of these that isn't empty wins: the message, the names of its attachments, or the
  // number of marks. A message of two files and no words thus shows both names.
  const text =
    item.text ||
    (item.attachments ?? []).map(({ name }) => name).join(', ') ||
    (marks > 0 ? t('browserAnnotationsCount', { count: marks }) : '');
  // Rejection is looked at first, so a rejected item reads the same whether or not a turn is
  // running.
  const state = t(isRejected ? 'coworkSteerRejected' : isRunning ? 'coworkSteerQueued' : 'coworkSteerNotSent');
  // For a rejected item the tooltip and label give the error, if there is one, while the visible
  // row keeps the text.
  const description = t('labelled', { label: state, value: (isRejected && item.error) || text });
  return (
    <div
      role="status"
      title={description}
      aria-label={description}
      className={classNames(
        'flex flex-wrap items-center gap-x-2 py-1 pr-1 pl-3 text-small',
        isRejected && 'text-warning',
      )}
    >
      {/* Where the text would have no room beside the buttons, they go below it. */}
      <span className="flex min-w-0 flex-1 basis-56 items-center gap-2 py-1">
        {isRejected ? <TriangleAlert size={14} className="shrink-0" /> : <Clock size={14} className="shrink-0" />}
        <span className={classNames('shrink-0', !isRejected && 'text-text-muted')}>{state}</span>
        <span className="min-w-0 flex-1 truncate">{text}</span>
      </span>
      <span className="ml-auto flex items-center gap-2">
        {!isRejected && (
          <Button
            look="quiet"
            size="small"
            icon={<CornerDownRight size={14} />}
            title={isRunning ? t('coworkSteerInterruptTooltip') : undefined}
            disabled={!canSend}
            onClick={ignoringDoubleClick(onSend)}
          >
            {t(isRunning ? 'coworkStopAndSend' : 'coworkSteer')}
          </Button>
        )}
        <IconButton size="small" label={t('edit')} onClick={ignoringDoubleClick(onEdit)}>
          <EditIcon className="size-4" />
        </IconButton>
        <IconButton size="small" label={t('delete')} onClick={ignoringDoubleClick(onDelete)}>
          <Trash2 size={14} />
        </IconButton>
      </span>
    </div>
  );
}
