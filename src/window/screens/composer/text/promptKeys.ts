import { defaultShortcuts, ShortcutAction } from '@shared/app/shortcuts';
import { configService } from '@window/services/config';
import { MediaMentionLabelPrefix } from '@window/services/cowork/payload';
import type { KeyboardEvent } from 'react';
import { isComposingKey, isSendCombination } from './sendKey';

interface PromptKeys {
  canSend: boolean;
  onSend(): void;
  /** Leaves the current special mode, such as steering. Undefined when there is none. */
  onEscape?(): void;
}

/** Handles the keys that do more than type. */
export function handlePromptKey(event: KeyboardEvent<HTMLTextAreaElement>, keys: PromptKeys): void {
  const { key } = event;
  if (isComposingKey(event.nativeEvent)) return;
  if (key === 'Backspace') removeMention(event);
  if (key === 'Enter') handleEnter(event, keys);
  if (key !== 'Escape' || !keys.onEscape) return;
  event.preventDefault();
  keys.onEscape();
}

function handleEnter(event: KeyboardEvent<HTMLTextAreaElement>, { canSend, onSend }: PromptKeys): void {
  const shortcut = configService.getConfig().shortcuts?.[ShortcutAction.SendMessage] ?? defaultShortcuts.sendMessage;
  const isMac = window.desktopBridge.platform === 'darwin';
  if (canSend && isSendCombination(event.nativeEvent, shortcut, isMac)) {
    event.preventDefault();
    onSend();
  } else if (!event.shiftKey) {
    event.preventDefault();
    typeText('\n');
  }
}

function removeMention(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const { value, selectionStart, selectionEnd } = event.currentTarget;
  const start = selectionStart === selectionEnd ? findMentionBefore(value, selectionEnd) : undefined;
  if (start === undefined) return;
  event.preventDefault();
  event.currentTarget.setSelectionRange(start, selectionEnd);
  document.execCommand('delete');
}

/** `execCommand` is deprecated, but only it keeps the edit undoable and raises an input event. */
const typeText = (text: string) => document.execCommand('insertText', false, text);

const TOKEN_BEFORE_CARET = new RegExp(`@(?:${Object.values(MediaMentionLabelPrefix).join('|')})\\d+ ?$`);

/** Returns where a mention that ends at the caret begins, so that Backspace can remove it as a whole. */
export function findMentionBefore(text: string, caret: number): number | undefined {
  return TOKEN_BEFORE_CARET.exec(text.slice(0, caret))?.index;
}
