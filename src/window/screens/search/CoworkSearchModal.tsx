/*
 * Lists tasks in a dialog while the user types and hands the picked one to the caller.
 * `useTaskSearch` answers with a delay, so the text in the field and the query that the listed
 * tasks answer can differ; highlighting and the empty note go by the answered one. The focus stays
 * in the field, whose arrow keys move the active option, and the pointer can move it as well.
 * Further pages are fetched when scrolling or the keys come near the end of the list.
 */
import type { CoworkSessionSummary } from '@shared/cowork/records';
import { getAgentDisplayNameById } from '@window/services/agents/identity';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { Button, classNames, Modal, useDialogFocus } from '@window/widgets';
import { Search } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { formatAgentTaskRelativeTime, getAgentType, RunningIcon } from '../sidebar';
import { reportTaskSearchAction } from './analytics';
import { findMatch } from './highlight';
import { useTaskSearch } from './useTaskSearch';

/** Pixels before the end of the list at which more tasks are fetched. */
const LOAD_DISTANCE = 200;

interface CoworkSearchModalProps {
  onSelect(task: CoworkSessionSummary): void;
  onClose(): void;
}

/** Finds a task of any agent by its title. */
export function CoworkSearchModal({ onSelect, onClose }: CoworkSearchModalProps) {
  const [query, setQuery] = useState('');
  // `answered` lags behind `query` while a search is under way, and `tasks` is undefined until the
  // first answer.
  const { tasks, query: answered, hasFailed, loadMore, retry } = useTaskSearch(query);
  // The source decides about scrolling: a row reached by key may be out of view, while one under
  // the pointer is already visible and would slide away from it.
  const [active, setActive] = useState<{ index: number; source: 'keyboard' | 'pointer' }>({
    index: 0,
    source: 'keyboard',
  });
  const currentId = useAppSelector(({ cowork }) => cowork.currentSession?.id);
  const panel = useDialogFocus<HTMLDivElement>(onClose);
  const list = useRef<HTMLDivElement>(null);
  // The field names the active option by its id, so the ids have to be unique in the document.
  const listId = useId();
  const optionId = (index: number) => `${listId}-${index}`;

  useEffect(() => {
    if (active.source === 'keyboard') list.current?.children[active.index]?.scrollIntoView({ block: 'nearest' });
  }, [active]);

  // Does nothing without a task, so callers can pass an index into a list that is empty or hasn't
  // come yet.
  const pick = (task?: CoworkSessionSummary) => {
    if (!task) return;
    reportTaskSearchAction('select_result', {
      hasQuery: !!answered.trim(),
      resultCount: tasks?.length,
      isCurrentSession: task.id === currentId,
      sessionStatus: task.status,
      agentType: getAgentType(task.agentId),
    });
    onSelect(task);
  };

  // Enter can come before the tasks that it is meant for.
  const picksFirst = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its top
  useEffect(() => {
    // The old index belongs to the old list. Marking the source as keyboard also scrolls the first
    // row back into view.
    setActive({ index: 0, source: 'keyboard' });
    // An Enter that came too early is made good here: after "login 5" and Enter, the first task is
    // picked once `answered` becomes "login 5". A failed search leaves `answered` as it was, so
    // `hasFailed` has to trigger this too; the wish is then dropped instead of picking from the
    // old list.
    if (picksFirst.current && !hasFailed) pick(tasks?.[0]);
    picksFirst.current = false;
  }, [answered, hasFailed]);

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes text, Enter and the arrows belong to it and must not pick or
    // move anything.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') {
      event.preventDefault(); // else it would press the button that gets the focus back
      // Both sides are trimmed because a space at either end starts no new search; waiting for one
      // would leave Enter without effect.
      if (answered.trim() === query.trim()) pick(tasks?.[active.index]);
      else picksFirst.current = true;
    }
    if (!tasks) return;
    // Keys other than these two give undefined and keep their usual effect in the field.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // The index stops at both ends and doesn't wrap: with 30 tasks, Up at 0 stays at 0 and Down at
    // 29 stays at 29.
    const index = Math.min(Math.max(active.index + step, 0), tasks.length - 1);
    setActive({ index, source: 'keyboard' });
    // Reaching the last row by key asks for the next page; `loadMore` itself ignores calls when
    // there is none or one is on its way.
    if (index === tasks.length - 1) void loadMore();
  };

  return (
    <Modal
      onClose={onClose}
      overlayClassName="fixed inset-0 z-50 flex items-start justify-center bg-black/50 p-4 pt-[12vh] animate-appear"
      className="flex max-h-[min(34rem,100%)] w-[38rem] max-w-full"
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={t('searchTasks')}
        tabIndex={-1}
        className="flex w-full flex-col overflow-hidden rounded-xl bg-surface-raised shadow-floating outline-none animate-grow"
      >
        <label className="flex h-12 shrink-0 items-center gap-3 border-b px-4">
          <Search size={16} aria-hidden="true" className="text-text-muted" />
          <input
            type="text"
            role="combobox"
            data-autofocus="true"
            aria-label={t('searchTasks')}
            aria-expanded={!!tasks?.length}
            aria-controls={listId}
            aria-activedescendant={tasks?.length ? optionId(active.index) : undefined}
            autoComplete="off"
            spellCheck={false}
            placeholder={t('searchTasksPlaceholder')}
            value={query}
            onChange={({ target }) => {
              // Typing on after Enter withdraws the wish to pick, as it was meant for the earlier
              // text.
              picksFirst.current = false;
              setQuery(target.value);
            }}
            onKeyDown={onKeyDown}
            className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-text-muted"
          />
        </label>
        <div
          ref={list}
          id={listId}
          role="listbox"
          aria-label={t('searchTasksResults')}
          onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
            // Scroll events come in quick succession, so this can call `loadMore` many times for
            // one page; its own guard lets one request through.
            if (scrollHeight - scrollTop - clientHeight < LOAD_DISTANCE) void loadMore();
          }}
          className="min-h-0 flex-1 overflow-y-auto p-2 empty:hidden"
        >
          {tasks?.map((task, index) => (
            <TaskOption
              key={task.id}
              id={optionId(index)}
              task={task}
              query={answered}
              isActive={index === active.index}
              isCurrent={task.id === currentId}
              onPoint={() => {
                // The pointer moves many times within a row, and each new state object would draw
                // the dialog again.
                if (index !== active.index) setActive({ index, source: 'pointer' });
              }}
              onPick={() => pick(task)}
            />
          ))}
        </div>
        {hasFailed && (
          <Note>
            {t('searchTasksFailed')}
            <Button onClick={() => void retry()}>{t('tryAgain')}</Button>
          </Note>
        )}
        {!hasFailed && tasks?.length === 0 && <Note>{t(answered.trim() ? 'searchTasksNone' : 'sidebarNoTasks')}</Note>}
      </div>
    </Modal>
  );
}

const Note = ({ children }: { children: ReactNode }) => (
  <div role="status" className="flex flex-col items-center gap-3 px-4 py-8 text-text-muted">
    {children}
  </div>
);

interface TaskOptionProps {
  id: string;
  task: CoworkSessionSummary;
  query: string;
  isActive: boolean;
  isCurrent: boolean;
  onPoint(): void;
  onPick(): void;
}

function TaskOption({ id, task, query, isActive, isCurrent, onPoint, onPick }: TaskOptionProps) {
  const agents = useAppSelector(({ agent }) => agent.agents);
  // An `updatedAt` of 0 counts as missing, so the age is then that of the creation.
  const age = formatAgentTaskRelativeTime(task.updatedAt || task.createdAt);
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which names the active option
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys
    <div
      id={id}
      role="option"
      aria-selected={isActive}
      data-skin-search-result-active={isActive}
      onPointerMove={onPoint}
      onClick={onPick}
      className={classNames('flex h-9 items-center gap-2.5 rounded-md px-2.5', isActive && 'bg-surface-hover')}
    >
      {task.status === 'running' && (
        <span role="img" title={t('taskRunning')} aria-label={t('taskRunning')} className="text-primary">
          <RunningIcon className="size-4 animate-spin" />
        </span>
      )}
      <span className="min-w-0 flex-1 truncate" title={task.title}>
        {renderHighlightedTitle(task.title, query)}
      </span>
      {isCurrent && (
        <span className="shrink-0 rounded-full bg-primary/12 px-2 text-caption text-primary">
          {t('searchCurrentTask')}
        </span>
      )}
      <span className="max-w-[136px] shrink-0 truncate text-small text-text-muted">
        {getAgentDisplayNameById(task.agentId, agents) || task.agentId}
      </span>
      <time title={age.full} className="w-[52px] shrink-0 text-right text-small text-text-muted tabular-nums">
        {age.compact}
      </time>
    </div>
  );
}

/**
 * Returns the plain title when nothing is found, which includes an empty query. Otherwise the
 * three parts joined give the title unchanged, with its own upper and lower case.
 */
function renderHighlightedTitle(title: string, query: string): ReactNode {
  const found = findMatch(title, query);
  if (!found) return title;
  return (
    <>
      {found.before}
      <mark className="rounded-xs bg-primary/20 text-inherit">{found.match}</mark>
      {found.after}
    </>
  );
}
