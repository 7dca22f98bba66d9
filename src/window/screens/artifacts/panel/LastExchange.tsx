/*
 * Draws the strip that stands in for a covered conversation: a one-line button that opens a
 * popover with the recent messages, and a button that calls for the composer to be hidden. The
 * session's messages come from the store, getExpandedConversationPreview condenses them on each
 * render, and both the line and the list are drawn from that one result. With nothing to preview
 * only the hide button is left.
 */
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { classNames, IconButton, Popover } from '@window/widgets';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { getExpandedConversationPreview } from './conversationPreview';

interface LastExchangeProps {
  sessionId: string;
  onHideComposer(): void;
}

/** One line for the conversation that an enlarged panel covers. A press shows a little more of it. */
export function LastExchange({ sessionId, onHideComposer }: LastExchangeProps) {
  // The store has one current session. While its id differs from sessionId this gives undefined,
  // so the messages of one conversation are never shown beside the panel of another.
  const messages = useAppSelector(({ cowork }) =>
    cowork.currentSession?.id === sessionId ? cowork.currentSession.messages : undefined,
  );
  const preview = messages && getExpandedConversationPreview(messages);
  // Shown in front of the latest message unless it is that message. After a question and its
  // answer both appear; when the user spoke last, the line holds that message once.
  const question = preview?.items.findLast(({ role }) => role === 'user');
  return (
    <div className="mx-auto flex w-full max-w-[808px] items-center gap-1 px-6 pb-2">
      {preview && (
        <Popover
          side="top"
          label={t('artifactConversation')}
          className="max-h-80 w-[min(44rem,calc(100vw-3rem))] overflow-y-auto"
          trigger={
            <button
              type="button"
              className="flex h-7 min-w-0 flex-1 items-center gap-2 rounded-md px-2 text-left text-small hover:bg-surface-hover"
            >
              {question && question.id !== preview.latest.id && (
                <span className="max-w-[40%] shrink-0 truncate text-text-muted">{question.summary}</span>
              )}
              <span className="min-w-0 truncate text-text-secondary">{preview.latest.summary}</span>
              <ChevronUp aria-hidden="true" className="ml-auto size-3.5 shrink-0 text-text-muted" />
            </button>
          }
        >
          <ul className="flex flex-col gap-2 p-2">
            {preview.items.map(({ id, role, summary }) => (
              <li
                key={id}
                className={classNames(
                  'max-w-[85%] rounded-lg px-3 py-1.5 wrap-anywhere',
                  role === 'user' ? 'self-end bg-surface-hover' : 'self-start',
                )}
              >
                {summary}
              </li>
            ))}
          </ul>
        </Popover>
      )}
      <IconButton label={t('artifactBrowserHideInput')} size="small" className="ml-auto" onClick={onHideComposer}>
        <ChevronDown aria-hidden="true" className="size-4" />
      </IconButton>
    </div>
  );
}
