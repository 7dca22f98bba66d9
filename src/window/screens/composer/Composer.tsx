import { ShortcutAction } from '@shared/app/shortcuts';
import type { CoworkImageAttachment, CoworkMediaReference, CoworkSelectedTextSnippet } from '@shared/cowork/records';
import type { ModelThinkingLevel } from '@shared/providers';
import { configService } from '@window/services/config';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import {
  type BrowserAnnotationBatch,
  type CoworkCollaborationMode,
  coworkSlice,
  HOME_DRAFT_KEY,
} from '@window/state/cowork';
import { store, useAppDispatch, useAppSelector } from '@window/state/store';
import { IconButton } from '@window/widgets';
import { ArrowUp, Square } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { withoutSent } from './draft/withoutSent';
import { isComposingKey, isSendCombination } from './text/sendKey';

/** Answers whether the turn was sent. */
export type SubmitPrompt = (
  prompt: string,
  skillPrompt?: string,
  imageAttachments?: CoworkImageAttachment[],
  mediaReferences?: CoworkMediaReference[],
  selectedTextSnippets?: CoworkSelectedTextSnippet[],
  browserAnnotations?: BrowserAnnotationBatch[],
  collaborationMode?: CoworkCollaborationMode,
  thinkingLevel?: ModelThinkingLevel,
  codingOptimized?: boolean,
) => Promise<boolean>;

export interface ComposerProps {
  /** The open session; without it a new task is written. */
  sessionId?: string;
  disabled?: boolean;
  onSubmit: SubmitPrompt;
}

const { setDraftPrompt } = coworkSlice.actions;

export function Composer({ sessionId, disabled, onSubmit }: ComposerProps) {
  const dispatch = useAppDispatch();
  const draftKey = sessionId ?? HOME_DRAFT_KEY;
  const text = useAppSelector(({ cowork }) => cowork.draftPrompts[draftKey] ?? '');
  const isStreaming = useAppSelector(({ cowork }) => sessionId !== undefined && cowork.isStreaming);
  const [isSending, setIsSending] = useState(false);
  const setText = (draft: string) => dispatch(setDraftPrompt({ sessionId: draftKey, draft }));

  const submit = async () => {
    if (disabled || isSending || isStreaming || !text.trim()) return;
    setIsSending(true);
    const sent = await onSubmit(text).catch(() => false);
    setIsSending(false);
    if (sent) setText(withoutSent(store.getState().cowork.draftPrompts[draftKey] ?? '', text));
  };

  const handleKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const press = event.nativeEvent;
    const shortcut = configService.getConfig().shortcuts?.[ShortcutAction.SendMessage] ?? 'Enter';
    if (isComposingKey(press) || !isSendCombination(press, shortcut, window.desktopBridge.platform === 'darwin'))
      return;
    event.preventDefault();
    void submit();
  };

  return (
    <div className="rounded-2xl border bg-surface-raised p-2 focus-within:border-focus">
      <textarea
        aria-label={t(sessionId ? 'composerPlaceholder' : 'composerPlaceholderHome')}
        placeholder={t(sessionId ? 'composerPlaceholder' : 'composerPlaceholderHome')}
        disabled={disabled}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={handleKeyDown}
        className="field-sizing-content max-h-60 min-h-12 w-full resize-none bg-transparent px-2 py-1 outline-none"
      />
      <div className="flex items-center justify-end gap-1">
        {isStreaming && sessionId ? (
          <IconButton label={t('composerStop')} onClick={() => coworkService.stopSession(sessionId)}>
            <Square size={14} fill="currentColor" />
          </IconButton>
        ) : (
          <IconButton label={t('composerSend')} disabled={disabled || isSending || !text.trim()} onClick={submit}>
            <ArrowUp size={18} />
          </IconButton>
        )}
      </div>
    </div>
  );
}
