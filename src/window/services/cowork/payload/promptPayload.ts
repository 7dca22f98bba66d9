/*
 * Turns a draft into what is sent with a turn: the final prompt, the pictures as base64 data, the
 * media references and the text snippets. Attachments are handled one after the other, since each
 * picture sent takes from the room that the next one may use. A file that does not go as data gets
 * a line with its path below the user's words. A picture that is too large, or that needs a
 * preview and gets none, ends the preparation with a failure that can be described to the user.
 */
import { MAX_CALL_BYTES } from '@shared/app/webConsole';
import {
  COWORK_IMAGE_ATTACHMENT_PREVIEW_FALLBACK_MAX_BYTES,
  formatCoworkImageAttachmentLimit,
  validateCoworkImageAttachmentSize,
} from '@shared/cowork/attachments/images';
import type { CoworkImageAttachment, CoworkMediaReference, CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { isInBrowser } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import type { CoworkDraftAttachment } from '@window/state/cowork';
import { createDefaultImagePreviewDataUrl } from './imagePreview';
import { computeMediaLabels, extractMediaReferencesFromPrompt, isInlineAttachment } from './mediaMentions';

/** For the preview of the last picture, and the instructions of agent, skills and kits. */
const RESERVED_BYTES = 256 * 1024;

/**
 * The two functions are optional. Without a reader, pictures that carry no data yet are named in
 * the prompt; without a preview maker, the canvas one is used.
 */
export interface CoworkPromptPayloadOptions {
  basePrompt: string;
  attachments: readonly CoworkDraftAttachment[];
  selectedTextSnippets: CoworkSelectedTextSnippet[];
  modelSupportsImage: boolean;
  fileLabel: string;
  folderLabel: string;
  readFileAsDataUrl?: (path: string) => Promise<{ success: boolean; dataUrl?: string; error?: string }>;
  createImagePreviewDataUrl?: (dataUrl: string) => Promise<string>;
}

/** What goes to the main process with a turn. A list that would be empty is absent. */
export interface CoworkPromptPayload {
  finalPrompt: string;
  imageAttachments?: CoworkImageAttachment[];
  mediaReferences?: CoworkMediaReference[];
  selectedTextSnippets?: CoworkSelectedTextSnippet[];
}

export const CoworkPromptPayloadFailureCode = {
  ImageTooLarge: 'image_too_large',
  ImagePreviewFailed: 'image_preview_failed',
} as const;

export type CoworkPromptPayloadFailure =
  | { code: 'image_too_large'; attachmentName: string; sizeBytes: number; maxBytes: number }
  | { code: 'image_preview_failed'; attachmentName: string };

/**
 * Expected refusals come back as a value and are not thrown, so a caller has to check success
 * before it can reach the payload.
 */
export type CoworkPromptPayloadResult =
  { success: true; payload: CoworkPromptPayload } | { success: false; failure: CoworkPromptPayloadFailure };

/**
 * Pictures go as data if the model can see them; everything else is named in the prompt, where the agent finds it. A
 * picture that cannot be read is named too.
 */
export async function prepareCoworkPromptPayload(
  options: CoworkPromptPayloadOptions,
): Promise<CoworkPromptPayloadResult> {
  const { attachments, selectedTextSnippets } = options;
  const imageAttachments: CoworkImageAttachment[] = [];
  // Holds the attachment objects themselves, not their paths, so the filter below has to run over
  // the same list.
  const sentAsImage = new Set<CoworkDraftAttachment>();
  let room = roomForPictures(options);
  for (const attachment of attachments) {
    const image = splitDataUrl(await readImage(attachment, options));
    // A picture held in memory is sent even without room, because it has no path that could be
    // named instead. The room may then fall below zero, and later pictures from files are named. A
    // picture that does not fit takes no room, so a smaller one after it can still go.
    if (!image || (image.base64Data.length > room && !isInlineAttachment(attachment))) continue;
    const prepared = await prepareImage(attachment, image, options);
    // One refused picture stops the whole prompt, including pictures that were already prepared.
    if ('code' in prepared) return { success: false, failure: prepared };
    // The preview's size is known only after the check above, so a picture that just fits can
    // overdraw the room by its preview. The reserve covers that.
    room -= prepared.base64Data.length + (prepared.previewBase64Data?.length ?? 0);
    imageAttachments.push(prepared);
    sentAsImage.add(attachment);
  }

  const lines = attachments
    .filter(attachment => !isInlineAttachment(attachment) && !sentAsImage.has(attachment))
    .map(({ isDirectory, path }) => `${isDirectory ? options.folderLabel : options.fileLabel}: ${path}`);
  // Dropping empty parts keeps blank lines away from the edges: a prompt without attachments stays
  // as it is, and attachments without words give just their lines.
  const finalPrompt = [options.basePrompt, lines.join('\n')].filter(Boolean).join('\n\n');
  // Labels are counted over the full list, not only over the pictures sent as data. So 图片2 stays
  // the second picture even if the first was merely named.
  const mediaReferences = extractMediaReferencesFromPrompt(finalPrompt, computeMediaLabels(attachments));
  return {
    success: true,
    payload: {
      finalPrompt,
      ...(imageAttachments.length > 0 && { imageAttachments }),
      ...(mediaReferences.length > 0 && { mediaReferences }),
      ...(selectedTextSnippets.length > 0 && { selectedTextSnippets }),
    },
  };
}

/** In the user's words, for a toast or beside the message that was not sent. */
export function describePayloadFailure(failure: CoworkPromptPayloadFailure): string {
  const name = failure.attachmentName;
  // Once this code is ruled out, the failure can only be the one that carries a size limit.
  if (failure.code === CoworkPromptPayloadFailureCode.ImagePreviewFailed) {
    return t('coworkImageAttachmentPreviewFailed', { name });
  }
  return t('coworkImageAttachmentTooLarge', { name, limit: formatCoworkImageAttachmentLimit(failure.maxBytes) });
}

/** A browser's call has a limit. What does not fit is named in the prompt, and the agent reads it from the disk. */
function roomForPictures({ basePrompt, attachments, selectedTextSnippets }: CoworkPromptPayloadOptions): number {
  if (!isInBrowser()) return Number.POSITIVE_INFINITY;
  const paths = attachments.map(({ path }) => path);
  // Counts bytes, as a string's length would be too small for text such as "图", which has one
  // character but three bytes in UTF-8. All paths are included, since it is not yet known which of
  // them will become lines. The pictures' data needs no such count: base64 has one byte per
  // character.
  return MAX_CALL_BYTES - RESERVED_BYTES - new Blob([JSON.stringify([basePrompt, paths, selectedTextSnippets])]).size;
}

async function readImage(
  attachment: CoworkDraftAttachment,
  { modelSupportsImage, readFileAsDataUrl }: CoworkPromptPayloadOptions,
): Promise<string | undefined> {
  const { isImage, dataUrl, path } = attachment;
  // Data that is already there saves the reading, but it counts only for an attachment marked as a
  // picture.
  if (!isImage || dataUrl) return isImage ? dataUrl : undefined;
  if (!modelSupportsImage || isInlineAttachment(attachment)) return undefined;
  // A missing reader, a thrown error and a refused answer all end as undefined, which makes the
  // caller name the file instead of failing.
  const answer = await readFileAsDataUrl?.(path).catch(() => undefined);
  return answer?.success ? answer.dataUrl : undefined;
}

async function prepareImage(
  attachment: CoworkDraftAttachment,
  { mimeType, base64Data }: EncodedImage,
  { createImagePreviewDataUrl = createDefaultImagePreviewDataUrl }: CoworkPromptPayloadOptions,
): Promise<CoworkImageAttachment | CoworkPromptPayloadFailure> {
  const { name, path } = attachment;
  const { ok, sizeBytes, maxBytes } = validateCoworkImageAttachmentSize({ base64Data });
  if (!ok) return { code: CoworkPromptPayloadFailureCode.ImageTooLarge, attachmentName: name, sizeBytes, maxBytes };
  const image: CoworkImageAttachment = {
    name,
    mimeType,
    base64Data,
    sizeBytes,
    ...(!isInlineAttachment(attachment) && { localPath: path }),
  };
  // A picture of up to this size, the limit included, goes without a preview.
  if (sizeBytes <= COWORK_IMAGE_ATTACHMENT_PREVIEW_FALLBACK_MAX_BYTES) return image;

  const dataUrl = `data:${mimeType};base64,${base64Data}`;
  // A preview maker that fails and one that returns an unusable data URL are treated alike.
  const preview = splitDataUrl(await createImagePreviewDataUrl(dataUrl).catch(() => undefined));
  if (!preview) return { code: CoworkPromptPayloadFailureCode.ImagePreviewFailed, attachmentName: name };
  return { ...image, previewMimeType: preview.mimeType, previewBase64Data: preview.base64Data };
}

type EncodedImage = Pick<CoworkImageAttachment, 'mimeType' | 'base64Data'>;

// By hand: a pattern over tens of megabytes is slow.
function splitDataUrl(dataUrl: string | undefined): EncodedImage | undefined {
  const marker = ';base64,';
  const end = dataUrl?.indexOf(marker) ?? -1;
  if (!dataUrl?.startsWith('data:') || end < 0) return undefined;
  // Parameters after the type are dropped: "data:image/png;name=a;base64,AAAA" gives image/png and
  // AAAA. If the type or the data is empty, there is no result, and the attachment is handled like
  // an unreadable one.
  const [mimeType = ''] = dataUrl.slice('data:'.length, end).split(';');
  const base64Data = dataUrl.slice(end + marker.length);
  return mimeType && base64Data ? { mimeType, base64Data } : undefined;
}
