/*
 * Draws one task of the sidebar in one of three forms: a title field while renaming, a tick box
 * row while several tasks are chosen, or else the usual row with indicator, age and menu. Renaming
 * is the row's own state; everything else comes in through props and the store, and changes go out
 * through TaskActions. TitleField reports its end once, and the row then puts the button back,
 * restores the focus and passes on a changed title.
 */
import { t } from '@window/services/i18n';
import { COWORK_VIEW } from '@window/state/frameSlice';
import { useAppSelector } from '@window/state/store';
import { classNames, EditIcon, IconButton, Menu, MenuItem, MenuSeparator, TickBox } from '@window/widgets';
import { Ellipsis, Pin, PinOff, Share, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { formatAgentTaskRelativeTime } from './relativeTime';
import type { AgentSidebarTaskNode } from './state/taskNode';
import { TaskIndicator } from './TaskIndicator';

/**
 * Each action gets the whole node as it was at the last render. The row calls rename only with a
 * trimmed title that is neither empty nor the same as before.
 */
export interface TaskActions {
  select(task: AgentSidebarTaskNode): void;
  rename(task: AgentSidebarTaskNode, title: string): void;
  togglePinned(task: AgentSidebarTaskNode): void;
  share(task: AgentSidebarTaskNode): void;
  requestDelete(task: AgentSidebarTaskNode): void;
}

interface TaskRowProps {
  task: AgentSidebarTaskNode;
  actions: TaskActions;
  /** While several tasks are chosen, a press ticks the task instead of opening it. */
  selection?: { isTicked: boolean; toggle(): void };
}

/**
 * The group class lets the age and the menu react to hover and focus anywhere in the row, and
 * relative anchors the menu at its right edge. The height equals that of TitleField, so the list
 * does not jump when renaming starts.
 */
const ROW = 'group relative flex h-8 items-center rounded-md transition-colors';

/**
 * The usual row opens its task on a click, and a double click starts renaming after its single
 * clicks have already reached select. The menu starts renaming from a timeout, once its own select
 * handler has returned.
 */
export function TaskRow({ task, actions, selection }: TaskRowProps) {
  const [isRenaming, setIsRenaming] = useState(false);
  // Set only while the usual row is drawn; it is null during renaming and in the tick box form.
  const rowRef = useRef<HTMLButtonElement>(null);
  const { title } = task;
  // The current session stays current while another view is open, but its row is marked only in
  // the cowork view.
  const isSelected = useAppSelector(({ frame }) => frame.mainView === COWORK_VIEW) && task.isSelected;
  // Comes before the selection check, so a title being edited stays open even if choosing tasks
  // begins meanwhile.
  if (isRenaming) {
    const finish = (newTitle?: string) => {
      // If the user clicked elsewhere, the focus is already there.
      const hasFocus = document.activeElement instanceof HTMLInputElement;
      // Renders at once, so that rowRef holds the new button on the next line. The focus had to be
      // read before this, because removing the field takes the focus away with it.
      flushSync(() => setIsRenaming(false));
      if (hasFocus) rowRef.current?.focus();
      // Escape gives undefined and a blank field gives an empty string; both leave the title
      // alone.
      if (newTitle && newTitle !== title) actions.rename(task, newTitle);
    };
    return <TitleField title={title} onFinish={finish} />;
  }
  if (selection) {
    return (
      <li className={classNames(ROW, 'hover:bg-surface-hover')}>
        <button
          type="button"
          data-tree-row
          aria-pressed={selection.isTicked}
          onClick={selection.toggle}
          className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-md px-2 -outline-offset-2 text-left"
        >
          <TickBox isTicked={selection.isTicked} />
          <span className="truncate">{title}</span>
        </button>
      </li>
    );
  }

  // An updatedAt of 0 counts as missing here, so the age then runs from createdAt.
  const age = formatAgentTaskRelativeTime(task.updatedAt || task.createdAt);
  return (
    <li
      className={classNames(
        ROW,
        isSelected ? 'bg-surface-hover' : 'hover:bg-surface-hover has-data-[state=open]:bg-surface-hover',
      )}
    >
      <button
        ref={rowRef}
        type="button"
        data-tree-row
        aria-current={isSelected ? 'page' : undefined}
        title={title}
        onClick={() => actions.select(task)}
        onDoubleClick={() => setIsRenaming(true)}
        className={classNames(
          'flex h-full min-w-0 flex-1 items-center gap-2 rounded-md px-2 -outline-offset-2 text-left',
          isSelected ? 'text-foreground' : 'text-text-secondary',
        )}
      >
        <span className="flex size-4 shrink-0 items-center justify-center">
          <TaskIndicator task={task} />
        </span>
        <span className="min-w-0 flex-1 truncate">{title}</span>
        <time
          title={age.full}
          className="shrink-0 text-caption text-text-muted group-focus-within:invisible group-hover:invisible group-has-data-[state=open]:invisible"
        >
          {age.compact}
        </time>
      </button>
      <span className="absolute right-0.5 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-data-[state=open]:opacity-100">
        <Menu
          align="end"
          label={t('taskMenu', { title })}
          trigger={
            <IconButton label={t('taskMenu', { title })} size="small">
              <Ellipsis size={16} />
            </IconButton>
          }
        >
          <MenuItem icon={<EditIcon className="size-4" />} onSelect={() => setTimeout(() => setIsRenaming(true))}>
            {t('taskRename')}
          </MenuItem>
          <MenuItem
            icon={task.pinned ? <PinOff size={14} /> : <Pin size={14} />}
            onSelect={() => actions.togglePinned(task)}
          >
            {t(task.pinned ? 'taskUnpin' : 'taskPin')}
          </MenuItem>
          <MenuItem icon={<Share size={14} />} onSelect={() => actions.share(task)}>
            {t('taskShare')}
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={<Trash2 size={14} />} isDangerous onSelect={() => actions.requestDelete(task)}>
            {t('taskDelete')}
          </MenuItem>
        </Menu>
      </span>
    </li>
  );
}

/** Defined here, because an inline function would select the text again at every render. */
const selectText = (field: HTMLInputElement | null) => field?.select();

/**
 * The field keeps its own text and hands it over only at the end: Enter and blur pass the trimmed
 * value, Escape passes undefined.
 */
function TitleField({ title, onFinish }: { title: string; onFinish(title?: string): void }) {
  const isDone = useRef(false); // Enter and Escape also blur the field, which would finish twice
  const finish = (newTitle?: string) => {
    if (isDone.current) return;
    // Set before onFinish, because that call removes the field synchronously, and a blur during
    // the removal must find it set.
    isDone.current = true;
    onFinish(newTitle?.trim());
  };
  return (
    <li className="h-8 py-0.5">
      <input
        ref={selectText}
        aria-label={t('taskTitle')}
        defaultValue={title}
        spellCheck={false}
        onBlur={event => finish(event.target.value)}
        onKeyDown={event => {
          // Enter or Escape may belong to an input method here, for example to accept a suggested
          // word, and must not end the renaming.
          if (event.nativeEvent.isComposing) return;
          if (event.key !== 'Enter' && event.key !== 'Escape') return;
          event.preventDefault(); // the row takes the focus now, and Enter would open its task
          finish(event.key === 'Enter' ? event.currentTarget.value : undefined);
        }}
        className="h-full w-full rounded-md border border-focus bg-surface-raised px-2 outline-none"
      />
    </li>
  );
}
