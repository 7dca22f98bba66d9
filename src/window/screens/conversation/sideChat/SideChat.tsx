/*
 * Shows a session's side-chat thread in a panel that can be moved and resized, as long as the
 * store marks the thread as open. The draft, its excerpts and the entries come from the store, so
 * they don't depend on the panel being mounted. Typing and editing again go through store actions,
 * while asking and stopping go through `coworkService`. A new entry or a changed status makes the
 * list scroll to the newest entry. Closing from within the panel also hands the focus back.
 */
import { CoworkBtwStatus } from '@shared/cowork/enums';
import type { CoworkBtwEntry, CoworkSession } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { log } from '@window/services/log';
import { focusComposerIfNothingElse } from '@window/services/windowEvents';
import { type CoworkBtwThread, coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { IconButton, ignoringDoubleClick, SelectedTextSnippetBadge } from '@window/widgets';
import type { LocalPathResolver } from '@window/widgets/text';
import { ArrowUp, Square, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { CoworkBtwResizeDirection } from './geometry';
import { SideChatEntry } from './SideChatEntry';
import { usePanelGeometry } from './usePanelGeometry';

interface SideChatProps {
  session: CoworkSession;
  resolveLocalFilePath: LocalPathResolver;
}

/** Questions beside the conversation, in a panel that floats over it. */
export function SideChat({ session, resolveLocalFilePath }: SideChatProps) {
  const thread = useAppSelector(({ cowork }) => cowork.btwThreadsBySessionId[session.id]);
  // A closed thread unmounts the panel, so each opening mounts it anew and the focus effect runs
  // again.
  if (!thread?.isOpen) return null;
  return <CoworkBtwFloatingPanel thread={thread} resolveLocalFilePath={resolveLocalFilePath} />;
}

const { clearBtwComposerIfUnchanged, closeBtwThread, setBtwDraft, setBtwSelectedTextSnippets } = coworkSlice.actions;

/**
 * With Tailwind's default spacing, a corner handle covers from 4 pixels outside the panel to 8
 * pixels inside. The edge handles begin 8 pixels from the corners, so the two kinds don't overlap.
 * Reaching past the border lets the pointer catch an edge from just outside.
 */
const HANDLES: Record<CoworkBtwResizeDirection, string> = {
  left: 'inset-y-2 -left-1 w-2 cursor-ew-resize',
  right: 'inset-y-2 -right-1 w-2 cursor-ew-resize',
  top: 'inset-x-2 -top-1 h-2 cursor-ns-resize',
  bottom: 'inset-x-2 -bottom-1 h-2 cursor-ns-resize',
  'top-left': '-top-1 -left-1 size-3 cursor-nwse-resize',
  'top-right': '-top-1 -right-1 size-3 cursor-nesw-resize',
  'bottom-left': '-bottom-1 -left-1 size-3 cursor-nesw-resize',
  'bottom-right': '-right-1 -bottom-1 size-3 cursor-nwse-resize',
};

interface PanelProps extends Omit<SideChatProps, 'session'> {
  thread: CoworkBtwThread;
}

function CoworkBtwFloatingPanel({ thread, resolveLocalFilePath }: PanelProps) {
  const { sessionId, entries } = thread;
  const dispatch = useAppDispatch();
  const panel = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const { geometry, startMove, startResize } = usePanelGeometry(panel);
  const giveFocusBack = useFocusWhileOpen(field);

  // Both Escape and the close button come through here, because the focus is returned by this call
  // and not by unmounting.
  const close = () => {
    dispatch(closeBtwThread(sessionId));
    giveFocusBack();
  };
  // Replaces whatever draft and excerpts are there. For an entry without excerpts the default
  // empty list applies, so those of the current draft are removed as well.
  const editAgain = ({ question, selectedTextSnippets = [] }: CoworkBtwEntry) => {
    dispatch(setBtwDraft({ sessionId, draft: question }));
    dispatch(setBtwSelectedTextSnippets({ sessionId, snippets: selectedTextSnippets }));
    log(
      'debug',
      'CoworkBtw',
      `loaded a previous side-chat question into the draft for session ${sessionId}; chars=${question.length}; selectedExcerpts=${selectedTextSnippets.length}.`,
    );
    field.current?.focus();
  };

  return (
    <section
      ref={panel}
      aria-label={t('coworkSideChat')}
      className="absolute z-20 flex animate-grow flex-col rounded-xl bg-surface-raised shadow-floating"
      style={geometry && { left: geometry.x, top: geometry.y, width: geometry.width, height: geometry.height }}
      onKeyDown={event => {
        // An Escape that something inside has already used, or that belongs to an input method's
        // composition, must not close the panel. Preventing the default marks the key as used for
        // handlers further out that check it.
        if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return;
        event.preventDefault();
        close();
      }}
    >
      <header
        className="flex h-10 shrink-0 cursor-move items-center justify-between pr-1.5 pl-4 select-none"
        onPointerDown={event => {
          // Without this check, pressing the close button would also start a move.
          if (!(event.target as Element).closest('button')) startMove(event);
        }}
      >
        <h2 className="font-medium">{t('coworkSideChat')}</h2>
        <IconButton label={t('close')} size="small" onClick={close}>
          <X size={16} />
        </IconButton>
      </header>
      <Entries entries={entries} resolveLocalFilePath={resolveLocalFilePath} onEditAgain={editAgain} />
      <Draft thread={thread} field={field} />
      {Object.values(CoworkBtwResizeDirection).map(direction => (
        <div
          key={direction}
          aria-hidden="true"
          className={`absolute ${HANDLES[direction]}`}
          onPointerDown={startResize(direction)}
        />
      ))}
    </section>
  );
}

interface EntriesProps extends Omit<SideChatProps, 'session'> {
  entries: CoworkBtwEntry[];
  onEditAgain(entry: CoworkBtwEntry): void;
}

function Entries({ entries, ...rest }: EntriesProps) {
  const list = useRef<HTMLDivElement>(null);
  const newest = entries.at(-1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question and each answer is brought into view
  useLayoutEffect(() => {
    const element = list.current!.lastElementChild;
    // A pending question is aligned by its lower end. Once its status changes, the entry is
    // aligned by its top, so that a long answer can be read from the beginning. Between those
    // changes this effect leaves the position alone.
    element?.scrollIntoView({ block: newest?.status === CoworkBtwStatus.Pending ? 'end' : 'start' });
  }, [newest?.runId, newest?.status]);
  useStayAtEnd(list);
  return (
    <div ref={list} className="min-h-0 flex-1 overflow-y-auto px-4">
      {entries.length === 0 && <p className="pt-2 text-text-muted">{t('coworkSideChatHint')}</p>}
      {entries.map(entry => (
        <SideChatEntry key={entry.runId} entry={entry} {...rest} />
      ))}
    </div>
  );
}

/** The panel becomes smaller when something appears above the composer, or when the draft grows. */
function useStayAtEnd(list: React.RefObject<HTMLDivElement | null>): void {
  useEffect(() => {
    const element = list.current!;
    let height = element.clientHeight;
    const observer = new ResizeObserver(() => {
      // `height` is still the height before the resize. With 1000 pixels of content scrolled to
      // 600 in a list 400 high, the reader was at the end. If the list shrinks to 340, the new
      // height would give a distance of 60 and the end would be lost. The one pixel of tolerance
      // absorbs fractional scroll positions.
      const wasAtEnd = element.scrollHeight - element.scrollTop - height <= 1;
      height = element.clientHeight;
      // The browser limits this to the largest possible scroll position, so the full content
      // height is enough.
      if (wasAtEnd) element.scrollTop = element.scrollHeight;
    });
    // Only the list's own box is observed. An added entry changes the content height but not this
    // box, so it is left to the layout effect in `Entries`.
    observer.observe(element);
    return () => observer.disconnect();
  }, [list]);
}

interface DraftProps {
  thread: CoworkBtwThread;
  field: React.RefObject<HTMLTextAreaElement | null>;
}

function Draft({ thread, field }: DraftProps) {
  const { sessionId, draft, selectedTextSnippets, entries } = thread;
  const dispatch = useAppDispatch();
  // While an entry is pending, the stop button replaces the send button and Enter sends nothing,
  // but the field can still be edited.
  const pending = entries.find(({ status }) => status === CoworkBtwStatus.Pending);
  const changeSnippets = (snippets: typeof selectedTextSnippets) =>
    dispatch(setBtwSelectedTextSnippets({ sessionId, snippets }));

  const send = async () => {
    // If the question was not accepted, the draft and its excerpts stay in the field.
    if (!(await coworkService.askInSideChat(sessionId, draft, selectedTextSnippets))) return;
    // What the user has typed meanwhile stays.
    const expectedSelectedTextSnippetIds = selectedTextSnippets.map(({ id }) => id);
    // The expected values are the ones captured when sending. Reading the current ones here would
    // defeat the comparison, and text typed during the wait would be lost.
    dispatch(clearBtwComposerIfUnchanged({ sessionId, expectedDraft: draft, expectedSelectedTextSnippetIds }));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter keeps its line break, and an Enter that confirms an input method's composition
    // must not send a half-written question.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Comes before the check for a pending entry, so Enter doesn't insert a line break while an
    // answer is awaited either.
    event.preventDefault();
    if (!pending) void send();
  };
  return (
    <div className="m-3 mt-2 rounded-xl border bg-surface transition-colors focus-within:border-text-muted">
      {selectedTextSnippets.length > 0 && (
        <div className="px-2 pt-2">
          <SelectedTextSnippetBadge
            snippets={selectedTextSnippets}
            align="left"
            onClear={() => changeSnippets([])}
            onRemove={id => changeSnippets(selectedTextSnippets.filter(snippet => snippet.id !== id))}
          />
        </div>
      )}
      <div className="flex items-end gap-1 p-1.5">
        <textarea
          ref={field}
          rows={1}
          value={draft}
          placeholder={t('coworkSideChatPlaceholder')}
          aria-label={t('coworkSideChatPlaceholder')}
          onChange={event => dispatch(setBtwDraft({ sessionId, draft: event.target.value }))}
          onKeyDown={onKeyDown}
          className="field-sizing-content max-h-28 min-w-0 flex-1 resize-none bg-transparent px-1.5 py-1 outline-none placeholder:text-text-muted"
        />
        {pending ? (
          <IconButton
            label={t('coworkSideChatStop')}
            size="small"
            onClick={ignoringDoubleClick(() => coworkService.abortBtw({ sessionId, runId: pending.runId }))}
          >
            <Square size={12} className="fill-current" />
          </IconButton>
        ) : (
          <IconButton label={t('composerSend')} size="small" onClick={send}>
            <ArrowUp size={16} />
          </IconButton>
        )}
      </div>
    </div>
  );
}

/** Moves the focus into the field. Returns what gives it back. */
function useFocusWhileOpen(field: React.RefObject<HTMLElement | null>): () => void {
  const before = useRef<Element | null>(null);
  useEffect(() => {
    // Must be read before the focus moves; afterwards it would be the field itself.
    before.current = document.activeElement;
    field.current?.focus();
  }, [field]);
  return () => {
    // The element may have been removed while the panel was open, and a detached element can't
    // take the focus. The composer is the fallback then.
    if (before.current instanceof HTMLElement && before.current.isConnected) before.current.focus();
    else focusComposerIfNothingElse();
  };
}
