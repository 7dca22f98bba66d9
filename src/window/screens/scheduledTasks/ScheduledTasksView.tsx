/*
 * Draws the page of scheduled tasks, with one tab for the tasks and one for the history of runs.
 * The store holds the tasks, the selected one and the view mode; the page itself holds the form
 * for a new task, the search text and whether a form has unsaved changes. From these it picks a
 * form, the detail of one task or the list with its templates. Changing tabs and leaving a form go
 * through leaveForm, which asks first when changes would be lost. What was on screen before is
 * remembered, so that focus can return to it.
 */
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { scheduledTaskService } from '@window/services/scheduledTasks/scheduledTaskService';
import type { ScheduledTaskTemplate } from '@window/services/scheduledTasks/templates';
import { reportTaskAction } from '@window/services/scheduledTasks/usage';
import { scheduledTaskSlice } from '@window/state/scheduledTaskSlice';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { Button, ConfirmDialog, TabList, TextInput, useFocusSuccessor } from '@window/widgets';
import { Plus } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { type RefObject, useDeferredValue, useEffect, useRef, useState } from 'react';
import { MainTopBar } from '../frame';
import { TaskForm } from './form/TaskForm';
import { AllRunsHistory } from './history/AllRunsHistory';
import { ScheduledTaskDataState, useShownStatus } from './ScheduledTaskDataState';
import { TaskCard } from './TaskCard';
import { TaskDetail } from './TaskDetail';
import { CARD_GRID, TemplateGallery } from './TemplateGallery';
import { NowProvider, useClock } from './useNow';

/**
 * With fewer tasks than this the search field is hidden and its text is ignored.
 */
const SEARCH_VISIBLE_MIN_TASKS = 6;
/**
 * Number of cards drawn in the first pass, before the rest follow.
 */
const FIRST_CARDS = 12;
const { selectTask, setViewMode } = scheduledTaskSlice.actions;
type Tab = 'tasks' | 'history';

export function ScheduledTasksView() {
  const dispatch = useAppDispatch();
  const { tasks, selectedTaskId, viewMode } = useAppSelector(({ scheduledTask }) => scheduledTask);
  // Undefined when nothing is selected, and also when the selected task is no longer in the list;
  // the page then falls back to the list.
  const selected = tasks.find(({ id }) => id === selectedTaskId);
  // Undefined means that no new task is being made. An empty object opens a blank form, and one
  // with a template opens a form filled from it.
  const [creation, setCreation] = useState<{ template?: ScheduledTaskTemplate }>();
  const [activeTab, setActiveTab] = useState<Tab>('tasks');
  // Stays while the user looks at one task after the other.
  const [search, setSearch] = useState('');
  const [isDirty, setIsDirty] = useState(false);
  // The way out that waits for the user's consent. While it is set, the confirm dialog is open.
  const [pendingLeave, setPendingLeave] = useState<() => void>();
  const isShown = useAppSelector(({ frame }) => frame.mainView === 'scheduledTasks');
  const now = useClock();
  // Only the number of running sessions is selected, so other changes to sessions don't render the
  // page again. The tasks are loaded whenever it rises or falls while the page is shown.
  const atWork = useAppSelector(({ cowork }) => cowork.sessions.filter(({ status }) => status === 'running').length);
  // No event tells of tasks that an agent has set up. It may have done so when it has ended its work.
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads again when that changes
  useEffect(() => {
    if (isShown) void scheduledTaskService.loadTasks();
  }, [isShown, atWork]);
  // An edit form needs a selected task as well, so a view mode left at 'edit' opens nothing by
  // itself.
  const isForm = creation !== undefined || (selected !== undefined && viewMode === 'edit');

  // Whoever leaves a form or a task by keyboard goes on where they came from.
  const left = useRef({ isForm, taskId: selectedTaskId });
  // Written after each render, so a render still reads the values of the one before. That tells
  // the new button that a form was just closed, and the list which card was just left.
  useEffect(() => {
    left.current = { isForm, taskId: selectedTaskId };
  });

  const newButton = useRef<HTMLButtonElement>(null);

  // Runs the given step at once when nothing is unsaved, otherwise after the user agrees. The
  // form's state is cleared first. The step still sees the creation of the render it was made in,
  // which is how leaving a form tells a new task, which has no detail to return to, from an edited
  // one.
  const leaveForm = (go: () => void) => {
    const leave = () => {
      setIsDirty(false);
      setCreation(undefined);
      go();
    };
    // React calls a function given to a state setter, so the step is wrapped in another one.
    // Passed bare, it would run immediately instead of being stored.
    if (isForm && isDirty) setPendingLeave(() => leave);
    else leave();
  };
  const toDetail = () => dispatch(setViewMode('detail'));
  // Called when a form has saved, so it asks nothing. With an id that task is selected; without
  // one the selection is cleared and the list appears.
  const finish = (id?: string) => {
    setCreation(undefined);
    // The new task is shown there, also when the form was opened from the history.
    setActiveTab('tasks');
    dispatch(selectTask(id ?? null));
  };
  const reportLeave = (action: string) => reportTaskAction(action, 'scheduled_tasks_view', { activeTab, viewMode });

  return (
    <div data-skin-management-page="true" className="flex min-h-0 flex-1 flex-col">
      <MainTopBar title={t('scheduledTasks')} />
      <NowProvider value={now}>
        <Tabs.Root
          value={activeTab}
          onValueChange={tab =>
            leaveForm(() => {
              // A selection would otherwise survive the change, and the tasks tab would open on
              // the detail instead of the list.
              dispatch(selectTask(null));
              setActiveTab(tab as Tab);
            })
          }
          // Positioned, because a form's hidden fields would otherwise make the whole page scroll.
          className="relative min-h-0 flex-1 overflow-y-auto"
        >
          <div className="mx-auto flex max-w-5xl flex-col gap-4 px-6 py-5">
            <div className="flex min-h-8 items-center justify-between gap-3">
              <p className="text-text-secondary">{t('scheduledTasksIntro')}</p>
              {!isForm && (
                <Button
                  ref={newButton}
                  look="primary"
                  icon={<Plus size={15} />}
                  autoFocus={left.current.isForm}
                  onClick={() => setCreation({})}
                >
                  {t('scheduledTasksNew')}
                </Button>
              )}
            </div>
            <TabList
              label={t('scheduledTasks')}
              className="border-b"
              tabs={[
                { value: 'tasks', label: t('scheduledTasksTabTasks') },
                { value: 'history', label: t('scheduledTasksTabHistory') },
              ]}
            />
            {isForm ? (
              <TaskForm
                key={creation ? 'new' : selected?.id}
                task={creation ? undefined : selected}
                template={creation?.template}
                onSaved={finish}
                onDirtyChange={setIsDirty}
                onLeave={() => leaveForm(() => !creation && toDetail())}
              />
            ) : (
              <>
                <Tabs.Content value="tasks" tabIndex={-1}>
                  {selected ? (
                    <TaskDetail
                      key={selected.id}
                      task={selected}
                      onBack={() => dispatch(selectTask(null))}
                      onEdit={() => dispatch(setViewMode('edit'))}
                    />
                  ) : (
                    <TaskList
                      leftTaskId={left.current.taskId}
                      newButton={newButton}
                      search={search}
                      onSearch={setSearch}
                      onCreate={template => setCreation({ template })}
                    />
                  )}
                </Tabs.Content>
                <Tabs.Content value="history" tabIndex={-1}>
                  <AllRunsHistory />
                </Tabs.Content>
              </>
            )}
          </div>
        </Tabs.Root>
      </NowProvider>
      {pendingLeave && (
        <ConfirmDialog
          title={t('scheduledTasksLeaveTitle')}
          message={t('scheduledTasksLeaveMessage')}
          confirmLabel={t('scheduledTasksLeaveConfirm')}
          cancelLabel={t('scheduledTasksLeaveCancel')}
          isDangerous
          onCancel={() => {
            reportLeave('form_unsaved_confirm_cancel');
            setPendingLeave(undefined);
          }}
          onConfirm={() => {
            // Closing the dialog only queues an update. The function called below is the one this
            // render holds, so it still exists.
            setPendingLeave(undefined);
            reportLeave('form_unsaved_confirm_submit');
            pendingLeave();
          }}
        />
      )}
    </div>
  );
}

interface CardsProps {
  /** The task that was just left. */
  leftTaskId: string | null;
  /**
   * Takes the focus when the element that had it is gone.
   */
  newButton: RefObject<HTMLButtonElement | null>;
}

interface TaskListProps extends CardsProps {
  search: string;
  onSearch(text: string): void;
  onCreate(template?: ScheduledTaskTemplate): void;
}

function TaskList({ leftTaskId, newButton, search, onSearch, onCreate }: TaskListProps) {
  const { tasks, taskListStatus, taskListError } = useAppSelector(({ scheduledTask }) => scheduledTask);
  // A deleted task takes the focus with it.
  useFocusSuccessor(newButton, [tasks.length]);
  const status = useShownStatus(taskListStatus);
  // The placeholder appears only when there is nothing to show. Tasks from an earlier load stay on
  // screen even if the next load fails.
  if (tasks.length === 0 && status !== 'ready') {
    const retry = () => void scheduledTaskService.loadTasks();
    return <ScheduledTaskDataState status={status} error={taskListError} onRetry={retry} />;
  }
  const wanted = search.trim().toLowerCase();
  // Once deletions bring the list down from 6 tasks to 5, the field disappears while its text
  // remains. The filter is therefore switched off with it, or cards would be missing with no
  // visible cause.
  const hasSearch = tasks.length >= SEARCH_VISIBLE_MIN_TASKS;
  const found = tasks.filter(({ name, payload }) => {
    // The payload has two shapes: one carries its prompt as text, the other as message.
    const prompt = 'text' in payload ? payload.text : payload.message;
    // The line break keeps a match from running across the end of the name into the prompt. An
    // empty search matches every task.
    return !hasSearch || `${name}\n${prompt}`.toLowerCase().includes(wanted);
  });
  return (
    <div className="flex flex-col gap-5">
      {hasSearch && (
        <TextInput
          type="search"
          aria-label={t('scheduledTasksSearch')}
          placeholder={t('scheduledTasksSearch')}
          value={search}
          onChange={event => onSearch(event.target.value)}
          className="max-w-72"
        />
      )}
      {found.length > 0 && <Cards tasks={found} leftTaskId={leftTaskId} newButton={newButton} />}
      {tasks.length > 0 && found.length === 0 && (
        <p className="py-10 text-center text-text-muted">{t('scheduledTasksNoMatch')}</p>
      )}
      <TemplateGallery onCreateFromTemplate={onCreate} onCreateBlank={() => onCreate()} />
    </div>
  );
}

function Cards({ tasks, leftTaskId, newButton }: CardsProps & { tasks: readonly ScheduledTask[] }) {
  // The page opens with the cards that fit into it. The others follow in the background.
  const drawn = useDeferredValue(tasks, tasks.slice(0, FIRST_CARDS));
  // Counts the cards drawn, not the tasks given: the deferred list may still hold a deleted card
  // for a moment, and focus is lost only when that card goes.
  useFocusSuccessor(newButton, [drawn.length]);
  return (
    <ul className={CARD_GRID}>
      {drawn.map(task => (
        <TaskCard key={task.id} task={task} takesFocus={task.id === leftTaskId} />
      ))}
    </ul>
  );
}
