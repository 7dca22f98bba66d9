import type { CoworkImageAttachment, CoworkMediaReference, CoworkSelectedTextSnippet } from '@shared/cowork/records';
import type { ModelThinkingLevel } from '@shared/providers';
import type { BrowserAnnotationBatch, CoworkCollaborationMode } from '@window/state/cowork';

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

export function Composer(_props: ComposerProps) {
  return null;
}
