/*
 * Shapes the images, local files, selected passages and media references that can go along with a
 * prompt. Selected passages share a common base and form a union told apart by `sourceType`.
 */
import type { MediaSelectionMode } from '../enums';

export interface CoworkImageAttachment {
  name: string;
  mimeType: string;
  base64Data: string;
  sizeBytes?: number;
  localPath?: string;
  previewMimeType?: string;
  previewBase64Data?: string;
}

/**
 * `isPreview` can only be true, which tells this record from a `CoworkImageAttachment`.
 */
export interface CoworkImageAttachmentPreview {
  name: string;
  mimeType: string;
  base64Data: string;
  originalMimeType: string;
  originalSizeBytes: number;
  localPath?: string;
  isPreview: true;
}

export interface LocalMediaAttachment {
  localPath: string;
  mimeType?: string;
  name?: string;
}

interface SelectedTextCommon {
  id: string;
  text: string;
  sourceId: string;
  createdAt: number;
  startOffset?: number;
  endOffset?: number;
}

/**
 * Checking for `sourceType` "assistant" narrows the union to this type, where `sourceMessageId` is
 * present.
 */
export interface AssistantTextSnippet extends SelectedTextCommon {
  sourceType: 'assistant';
  sourceMessageType: 'assistant';
  sourceMessageId: string;
}

/**
 * Only the fields from the base and `sourceType` are certain here; readers must cope without an
 * id, title or path.
 */
export interface ArtifactTextSnippet extends SelectedTextCommon {
  sourceType: 'artifact_markdown' | 'artifact_text';
  artifactId?: string;
  sourceTitle?: string;
  sourcePath?: string;
}

/** Text that the user selected to ask about it. */
export type CoworkSelectedTextSnippet = AssistantTextSnippet | ArtifactTextSnippet;

export interface CoworkMediaSelection {
  mode: MediaSelectionMode;
  modelId?: string;
  imageModelId?: string;
  videoModelId?: string;
  modelName?: string;
}

/** A media file that the prompt mentions, for example as "@image1". */
export interface CoworkMediaReference {
  token: string;
  mediaType: 'image' | 'video' | 'audio';
  index: number;
  role?: 'first_frame' | 'last_frame' | 'reference_image' | 'reference_video' | 'reference_audio';
  /**
   * The type requires none of the locations, so check each before use.
   */
  localPath?: string;
  dataUrl?: string;
  remoteUrl?: string;
  fileId?: string;
  fileName?: string;
  mimeType?: string;
}
