import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import type { CoworkImageAttachment, CoworkMediaReference, CoworkSelectedTextSnippet } from '@shared/cowork/records';
import type { ModelThinkingLevel } from '@shared/providers';
import type { CoworkCollaborationMode } from '@window/state/cowork';
import type { ReactNode, Ref } from 'react';

/** Returns whether the turn was sent. */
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
  /** Called when a goal command of the user has run. */
  onGoalCommand?(): void;
  /** Called instead of sending while there is no model to send to. */
  onSetUpModel(): void;
  /** Controls beside the send button. */
  children?: ReactNode;
  ref?: Ref<ComposerHandle>;
}

/** What the screens around the composer may do to its draft. */
export interface ComposerHandle {
  /** With a "template", the caret goes to the beginning, since the user reads it first. */
  setValue(text: string, source?: string): void;
  setImageAttachments(images: ImageToAttach[]): void;
  setSelectedTextSnippets(snippets: CoworkSelectedTextSnippet[]): void;
  focus(): void;
}

export type ImageToAttach = Pick<CoworkImageAttachment, 'name' | 'mimeType' | 'base64Data' | 'localPath'>;
