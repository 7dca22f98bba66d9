/*
 * Shows one exchange of the side chat: the question with its excerpts on the right, and below it
 * whatever the run has come to. `SideChatEntry` draws the question and its two buttons, and hands
 * the entry on to `Answer`, which picks its output from the entry's status. Nothing is stored
 * here. Editing again goes back to the parent through `onEditAgain`, with the whole entry.
 */
import { buildCoworkBtwComposerQuestion } from '@shared/cowork/btw/question';
import { CoworkBtwStatus } from '@shared/cowork/enums';
import type { CoworkBtwEntry } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { EditIcon, IconButton, SelectedTextSnippetBadge } from '@window/widgets';
import { type LocalPathResolver, MarkdownContent, MessageCopyButton } from '@window/widgets/text';
import { handleLocateSelectedText } from '../excerpts/locate';

interface SideChatEntryProps {
  entry: CoworkBtwEntry;
  resolveLocalFilePath: LocalPathResolver;
  onEditAgain(entry: CoworkBtwEntry): void;
}

/**
 * The buttons are transparent rather than removed, so their row keeps its height and nothing
 * shifts on hover. Each user of this string adds the group classes that make it visible, on hover
 * and also on keyboard focus.
 */
const ACTIONS = 'flex h-7 items-center gap-0.5 opacity-0 transition-opacity';

export function SideChatEntry({ entry, resolveLocalFilePath, onEditAgain }: SideChatEntryProps) {
  // Either part may be missing: with excerpts alone the bubble has just the badge, because an
  // empty `question` renders no paragraph.
  const { question, selectedTextSnippets = [] } = entry;
  return (
    <div className="pb-3">
      <div className="group/question flex flex-col items-end">
        <div className="flex max-w-[85%] flex-col items-end gap-1.5 rounded-2xl bg-surface-hover px-3 py-2">
          {selectedTextSnippets.length > 0 && (
            <SelectedTextSnippetBadge
              snippets={selectedTextSnippets}
              align="right"
              onLocate={handleLocateSelectedText}
            />
          )}
          {question && <p className="max-w-full [overflow-wrap:anywhere] whitespace-pre-wrap">{question}</p>}
        </div>
        <div className={`${ACTIONS} group-focus-within/question:opacity-100 group-hover/question:opacity-100`}>
          <MessageCopyButton content={buildCoworkBtwComposerQuestion(question, selectedTextSnippets)} />
          <IconButton
            label={t('coworkReEdit')}
            size="small"
            onClick={event => {
              // Keeps the click from also reaching click handlers on the elements around this
              // entry.
              event.stopPropagation();
              onEditAgain(entry);
            }}
          >
            <EditIcon className="size-3.5" />
          </IconButton>
        </div>
      </div>
      <Answer entry={entry} resolveLocalFilePath={resolveLocalFilePath} />
    </div>
  );
}

/**
 * Handles one status per case, and the default treats whatever remains as stopped. `answer` falls
 * back to an empty string so that the Markdown and the copy button get text in any case.
 */
function Answer({ entry, resolveLocalFilePath }: Omit<SideChatEntryProps, 'onEditAgain'>) {
  const { status, answer = '', error } = entry;
  switch (status) {
    case CoworkBtwStatus.Pending:
      return (
        <p role="status" className="flex items-center gap-2 text-text-muted">
          <span className="size-2 animate-pulse rounded-full bg-primary" />
          {t('coworkSideChatPending')}
        </p>
      );
    // An answered entry can still have empty text. Then the copy button is left out, as there
    // would be nothing to copy.
    case CoworkBtwStatus.Answered:
      return (
        <div className="group/answer">
          <MarkdownContent
            content={answer}
            spacing="compact"
            resolveLocalFilePath={resolveLocalFilePath}
            showRevealInFolderAction
          />
          {answer && (
            <div className={`${ACTIONS} -ml-1.5 group-focus-within/answer:opacity-100 group-hover/answer:opacity-100`}>
              <MessageCopyButton content={answer} />
            </div>
          )}
        </div>
      );
    // `||` and not `??`, so an empty error message also gives way to the general one.
    case CoworkBtwStatus.Failed:
      return (
        <p role="alert" className="[overflow-wrap:anywhere] whitespace-pre-wrap text-danger">
          {error || t('coworkBtwFailed')}
        </p>
      );
    default:
      return <p className="text-text-muted">{t('coworkSideChatStopped')}</p>;
  }
}
