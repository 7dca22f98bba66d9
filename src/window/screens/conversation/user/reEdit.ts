/*
 * Fills the composer from a sent message. The pictures are settled first, since they may have to
 * be read from disk: if one is gone, the function ends with a toast before the draft has been
 * touched. Text, pictures and snippets then go through the composer handle, skill and kit ids into
 * the store under the draft key.
 */
import { hasGoalSettingMessageMetadata } from '@shared/cowork/goalCommandDisplay';
import type { CoworkImageAttachment, CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';
import { showToast } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import type { ComposerHandle } from '../../composer';

type Image = Pick<CoworkImageAttachment, 'name' | 'mimeType' | 'base64Data' | 'localPath'>;

/** Puts a sent message back into the composer, with everything that it was sent with. */
export async function handleReEdit(message: CoworkMessage, draftKey: string, composer: ComposerHandle): Promise<void> {
  const { metadata = {} } = message;
  // Stored originals are used as they are. A message without any pictures yields an empty list,
  // which is not a failure, unlike undefined.
  const images = metadata.imageAttachments?.length ? metadata.imageAttachments : await restoreImages(message);
  if (!images) {
    showToast(t('coworkImageAttachmentOriginalMissing'));
    return;
  }
  const text = textToEdit(message);
  if (hasText(text)) composer.setValue(text);
  composer.setImageAttachments(images);
  composer.setSelectedTextSnippets(metadata.selectedTextSnippets ?? []);
  const { setDraftSkillIds, setDraftKitIds } = coworkSlice.actions;
  store.dispatch(setDraftSkillIds({ draftKey, skillIds: metadata.skillIds ?? [] }));
  store.dispatch(setDraftKitIds({ draftKey, kitIds: metadata.kitIds ?? [] }));
  composer.focus();
}

/** A goal shows only its objective. Sent again, it should be a goal again. */
function textToEdit({ content, metadata }: CoworkMessage): string {
  // Content with a leading slash still carries its command. Otherwise the action 'start' and
  // 'Count the lines' become '/goal start Count the lines'.
  if (!hasGoalSettingMessageMetadata(metadata) || content.startsWith('/')) return content;
  return `/goal ${metadata.goalSetting.action} ${content}`;
}

/** Reads the pictures again, since only small previews are stored. Returns undefined if one of them is gone. */
async function restoreImages({ metadata }: CoworkMessage): Promise<Image[] | undefined> {
  const images: Image[] = [];
  for (const { name, localPath } of metadata?.imageAttachmentPreviews ?? []) {
    try {
      const answer = localPath ? await window.desktopBridge.dialog.readFileAsDataUrl(localPath) : undefined;
      // Splits 'data:image/png;base64,AAAA' into 'image/png' and 'AAAA'. A missing path, an
      // unsuccessful answer or another format leaves both undefined.
      const [, mimeType, base64Data] =
        /^data:([^;,]+);base64,(.+)$/s.exec((answer?.success && answer.dataUrl) || '') ?? [];
      // One unreadable picture gives up the whole list, so that the message never comes back with
      // only some of them.
      if (!mimeType || !base64Data) return undefined;
      images.push({ name, mimeType, base64Data, localPath });
    } catch (error) {
      console.warn('[CoworkSessionDetail] failed to restore image attachment for re-edit:', error);
      return undefined;
    }
  }
  return images;
}
