/*
 * Turns a draft into the payload for sending, or into an error toast and an analytics event when
 * preparation fails. A failure that the service returns ends as undefined, so the caller only has
 * to test the result, while a rejected promise passes through to the caller. On success the debug
 * log gets counts and the prompt's shape.
 */
import {
  type CoworkPromptPayload,
  CoworkPromptPayloadFailureCode,
  describePayloadFailure,
  prepareCoworkPromptPayload,
} from '@window/services/cowork/payload';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { getPromptTextAnalyticsParams } from '../analytics/promptFields';
import type { Draft } from '../draft/draft';
import { log, reportPromptControl } from '../reports';

export type SubmitMethod = 'keyboard' | 'button';

/** Prepares the draft for the main process. When a picture cannot be sent, shows an error and returns nothing. */
export async function preparePayload(
  { text, attachments, snippets }: Draft,
  modelSupportsImage: boolean,
  submitMethod: SubmitMethod,
): Promise<CoworkPromptPayload | undefined> {
  const prepared = await prepareCoworkPromptPayload({
    basePrompt: text,
    attachments,
    selectedTextSnippets: snippets,
    modelSupportsImage,
    readFileAsDataUrl: path => window.desktopBridge.dialog.readFileAsDataUrl(path),
    fileLabel: t('inputFileLabel'),
    folderLabel: t('inputFolderLabel'),
  });
  if (!prepared.success) {
    const { failure } = prepared;
    showErrorToast(describePayloadFailure(failure));
    // The size code has its own reason in analytics; every other failure code is reported as a
    // failed preview.
    const isTooLarge = failure.code === CoworkPromptPayloadFailureCode.ImageTooLarge;
    reportPromptControl('submit_blocked', {
      blockedReason: isTooLarge ? 'image_attachment_too_large' : 'image_preview_failed',
      submitMethod,
      ...getPromptTextAnalyticsParams(text),
      attachmentCount: attachments.length,
      imageAttachmentCount: attachments.filter(({ isImage }) => isImage).length,
    });
    return undefined;
  }
  // The defaults only serve the counts below. The payload is returned as it came, so absent lists
  // stay absent.
  const { finalPrompt, imageAttachments = [], mediaReferences = [] } = prepared.payload;
  const counts = `attachments=${attachments.length}, imageAttachments=${imageAttachments.length}, mediaReferences=${mediaReferences.length}`;
  log('debug', `prepared prompt summary: ${summarizePromptShape(finalPrompt)}, ${counts}`);
  return prepared.payload;
}

/** For logs: how a prompt is built, without a word of it. */
export function summarizePromptShape(prompt: string): string {
  // Splitting an empty string would give one line, so an empty prompt is set to zero lines. The
  // lines "1. a", "" and "2. b" give chars=10, lines=3, blankLines=1, orderedListLines=2.
  const lines = prompt ? prompt.split('\n') : [];
  const blankLines = lines.filter(line => line.trim() === '').length;
  const orderedListLines = lines.filter(line => /^\s*\d+\.\s/.test(line)).length;
  return `chars=${prompt.length}, lines=${lines.length}, blankLines=${blankLines}, orderedListLines=${orderedListLines}`;
}
