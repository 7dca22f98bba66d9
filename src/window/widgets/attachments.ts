/*
 * Small pure helpers that turn image names, changed style values and clipboard contents into
 * something that can be shown or attached.
 */
import { t } from '@window/services/i18n';

interface NamedImage {
  name?: string;
  title?: string;
  alt?: string;
}

/**
 * The first text that is not empty wins, in the order name, title, alt; a translated general label
 * stands in when none is left.
 */
export function getImageLabel({ name, title, alt }: NamedImage): string {
  return (name || title || alt || '').trim() || t('artifactImageAlt');
}

/** "backgroundColor" as a style sheet writes it. */
export const formatElementChangeProperty = (name: string) =>
  name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`);

/**
 * Only undefined, null and the empty string become a dash, so 0 and false are still shown as "0"
 * and "false".
 */
export const formatElementChangeValue = (value: unknown) =>
  value === undefined || value === null || value === '' ? '—' : String(value);

/**
 * Gives a real array in place of the `FileList`, and an empty one when there is no clipboard data.
 */
export const getClipboardAttachmentFiles = (data: DataTransfer | null) => [...(data?.files ?? [])];
