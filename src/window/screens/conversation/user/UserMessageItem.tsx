/*
 * Draws one message of the user: what was attached stands above the bubble, the badges below it,
 * and then a row with time and actions that appears on hover or focus. The stored content is
 * parted from its attachment lines, prepared for display and, for a goal, freed of its command.
 * Bubble and copy button use that derived text, while re-editing gets the whole message.
 */
import { hasGoalSettingMessageMetadata } from '@shared/cowork/goalCommandDisplay';
import type { CoworkMessage } from '@shared/cowork/records';
import { withoutGoalCommand } from '@shared/cowork/sessionTitle';
import type { SkillRecord } from '@shared/skills/records';
import { splitAttachmentLines } from '@window/services/cowork/payload';
import { parseUserMessageForDisplay } from '@window/services/cowork/turns';
import { t } from '@window/services/i18n';
import { EditIcon, IconButton, SelectedTextSnippetBadge } from '@window/widgets';
import { MessageCopyButton } from '@window/widgets/text';
import { memo, useMemo } from 'react';
import { reportConversationMessageAction } from '../analytics';
import { handleLocateSelectedText } from '../excerpts/locate';
import { formatMessageDateTime } from '../format';
import { SentAnnotations } from './SentAnnotations';
import { SentAttachments } from './SentAttachments';
import { UserMessageCapabilityBadges } from './UserMessageCapabilityBadges';
import { renderUserMessageParts } from './userMessageParts';

interface UserMessageItemProps {
  message: CoworkMessage;
  /** The installed ones. */
  skills: readonly SkillRecord[];
  /** Absent where the conversation can only be read. */
  onReEdit?(message: CoworkMessage): void;
}

const COPY_LOG = { tag: 'UserMessageItem', failure: 'Failed to copy user message content to the clipboard.' };

/**
 * The memo holds only while message, skills and onReEdit stay identical. A caller that passes a
 * new array or callback on each draw loses its effect.
 */
export const UserMessageItem = memo(function UserMessageItem({ message, skills, onReEdit }: UserMessageItemProps) {
  // The default is a new object on each draw, which is why the memo below depends on a single
  // field and not on the metadata as a whole.
  const { content, metadata = {}, timestamp } = message;
  const isGoal = hasGoalSettingMessageMetadata(metadata);
  // The attachment lines come out first, so that the parser sees only the remaining text. With
  // goal metadata, '/goal Count the lines' ends up as 'Count the lines'.
  const { text, files } = useMemo(() => {
    const sent = splitAttachmentLines(content);
    const shown = parseUserMessageForDisplay(sent.text, metadata.localMediaAttachments);
    return { text: isGoal ? withoutGoalCommand(shown) : shown, files: sent.attachments };
  }, [content, metadata.localMediaAttachments, isGoal]);
  // Runs through the installed skills, so the badges follow their order and an id that is no
  // longer installed drops out. A skillIds value without an includes method matches nothing.
  const sentSkills = skills.filter(({ id }) => metadata.skillIds?.includes?.(id));
  // The text can be empty, for example if only files were sent. Bubble and copy button are then
  // left out, while the time and the edit button remain.
  return (
    <div className="group/user flex flex-col items-end pt-6">
      <SentAttachments metadata={metadata} files={files} />
      {metadata.selectedTextSnippets && (
        <div className="mb-1.5">
          <SelectedTextSnippetBadge
            snippets={metadata.selectedTextSnippets}
            align="right"
            onLocate={handleLocateSelectedText}
          />
        </div>
      )}
      {metadata.browserAnnotations && <SentAnnotations batches={metadata.browserAnnotations} />}
      {text && (
        <div className="max-w-[85%] min-w-0 rounded-2xl bg-surface-hover px-4 py-2.5 text-markdown-body">
          {renderUserMessageParts(text)}
        </div>
      )}
      <UserMessageCapabilityBadges isGoal={isGoal} kits={metadata.kitReferences} skills={sentSkills} />
      <div className="flex h-7 items-center gap-0.5 opacity-0 transition-opacity group-focus-within/user:opacity-100 group-hover/user:opacity-100">
        <span className="mr-1.5 text-small text-text-muted">{formatMessageDateTime(timestamp)}</span>
        {text && (
          <MessageCopyButton
            content={text}
            log={COPY_LOG}
            onCopy={result => reportConversationMessageAction(message, 'copy', { result })}
          />
        )}
        {onReEdit && (
          <IconButton
            label={t('coworkReEdit')}
            size="small"
            onClick={event => {
              // Keeps the click from handlers on the surrounding elements.
              event.stopPropagation();
              onReEdit(message);
            }}
          >
            <EditIcon className="size-3.5" />
          </IconButton>
        )}
      </div>
    </div>
  );
});
