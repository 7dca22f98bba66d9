/*
 * Measures images held as base64, checks them against the size limit and builds the preview
 * records. For a preview, the size check only supplies the number of bytes; its verdict is not
 * used, so an image above the upload limit can still have one. `previewPicture` then picks the
 * picture, or none, in which case the image is missing from the resulting list.
 */
import type { CoworkImageAttachment, CoworkImageAttachmentPreview } from '../records';

/** 30 decimal megabytes. */
export const COWORK_IMAGE_ATTACHMENT_MAX_BYTES = 30_000_000;

/** Smaller images need no separate preview. */
export const COWORK_IMAGE_ATTACHMENT_PREVIEW_FALLBACK_MAX_BYTES = 512 * 1024;

export function stripDataUrlPrefix(value: string): string {
  const trimmed = value.trim();
  const prefix = /^data:[^;]+;base64,/.exec(trimmed);
  return prefix ? trimmed.slice(prefix[0].length) : trimmed;
}

export function estimateBase64DecodedBytes(base64Value: string): number {
  // Line breaks and spaces carry no data and would inflate the count.
  const data = stripDataUrlPrefix(base64Value).replace(/\s+/g, '');
  const padding = data.endsWith('==') ? 2 : data.endsWith('=') ? 1 : 0;
  // Four characters hold three bytes, less the padding: `AAA=` gives 3 - 1 = 2. A lone `=` would
  // give -1, hence the lower bound of 0.
  return Math.max(0, Math.floor((data.length * 3) / 4) - padding);
}

export function formatCoworkImageAttachmentLimit(bytes = COWORK_IMAGE_ATTACHMENT_MAX_BYTES): string {
  // Rounds down, so 1,500,000 becomes `1MB` and anything below a million `0MB`.
  return `${Math.floor(bytes / 1_000_000)}MB`;
}

export interface ImageSizeCheck {
  ok: boolean;
  sizeBytes: number;
  maxBytes: number;
}

/** Checks the declared and the measured size: either may be wrong. */
export function validateCoworkImageAttachmentSize(
  attachment: Pick<CoworkImageAttachment, 'base64Data' | 'sizeBytes'>,
  maxBytes = COWORK_IMAGE_ATTACHMENT_MAX_BYTES,
): ImageSizeCheck {
  // A missing, NaN or infinite size becomes 0, which leaves the decision to the measured one.
  const declared = Number.isFinite(attachment.sizeBytes) ? Math.floor(attachment.sizeBytes!) : 0;
  const sizeBytes = Math.max(0, declared, estimateBase64DecodedBytes(attachment.base64Data));
  // The larger size counts, and 0 is refused because it means that there is no data.
  return { ok: sizeBytes > 0 && sizeBytes <= maxBytes, sizeBytes, maxBytes };
}

/** Returns the record that the stored conversation keeps of the image. */
export function buildCoworkImageAttachmentPreview(
  attachment: CoworkImageAttachment,
): CoworkImageAttachmentPreview | undefined {
  const { sizeBytes } = validateCoworkImageAttachmentSize(attachment);
  const picture = previewPicture(attachment, sizeBytes);
  if (!picture) return undefined;
  return {
    name: attachment.name,
    ...picture,
    originalMimeType: attachment.mimeType,
    originalSizeBytes: sizeBytes,
    ...(attachment.localPath ? { localPath: attachment.localPath } : {}),
    isPreview: true,
  };
}

export function buildCoworkImageAttachmentPreviews(
  attachments: CoworkImageAttachment[] = [],
): CoworkImageAttachmentPreview[] | undefined {
  // The empty array makes `flatMap` skip an image without a preview.
  const previews = attachments.flatMap(attachment => buildCoworkImageAttachmentPreview(attachment) ?? []);
  return previews.length > 0 ? previews : undefined;
}

function previewPicture(attachment: CoworkImageAttachment, sizeBytes: number) {
  // A given preview wins even if the image is small enough to serve as its own.
  if (attachment.previewBase64Data?.trim()) {
    return {
      mimeType: attachment.previewMimeType?.trim() || attachment.mimeType,
      base64Data: stripDataUrlPrefix(attachment.previewBase64Data),
    };
  }
  if (sizeBytes > COWORK_IMAGE_ATTACHMENT_PREVIEW_FALLBACK_MAX_BYTES) return undefined;
  return { mimeType: attachment.mimeType, base64Data: stripDataUrlPrefix(attachment.base64Data) };
}
