/*
 * Gives each picture, video and audio attachment a numbered label, and finds those labels again in
 * what the user types. The labels are computed from the attachment list and passed to the
 * functions that turn a prompt into references or into segments for display. Both of these use the
 * same pattern and ignore a mention whose label no attachment has, so they agree on what counts as
 * a mention. Nothing is stored between calls: after a change to the list, the labels have to be
 * computed again.
 */
import type { CoworkMediaReference } from '@shared/cowork/records';
import {
  getFileExtension,
  isAudioExtension,
  isImageExtension,
  isVideoExtension,
} from '@window/services/artifacts/fileKinds';
import type { CoworkDraftAttachment } from '@window/state/cowork';

export const MediaMentionType = { Image: 'image', Video: 'video', Audio: 'audio' } as const;
export type MediaMentionType = (typeof MediaMentionType)[keyof typeof MediaMentionType];

/** These words are part of the prompt format, so they are not translated. */
export const MediaMentionLabelPrefix: Record<MediaMentionType, string> = {
  image: '图片',
  video: '视频',
  audio: '音频',
};

const MEDIA_ROLE_BY_TYPE = {
  image: 'reference_image',
  video: 'reference_video',
  audio: 'reference_audio',
} as const satisfies Record<MediaMentionType, CoworkMediaReference['role']>;

const MENTION = new RegExp(`@((?:${Object.values(MediaMentionLabelPrefix).join('|')})\\d+)`, 'g');

/** An attachment that the prompt can name: "@图片2" is the second picture. */
export interface MediaMentionLabel {
  attachment: CoworkDraftAttachment;
  label: string;
  mediaType: MediaMentionType;
  /** From 1, within its kind. */
  index: number;
}

export interface MediaMentionTrigger {
  atIndex: number;
  cursorPos: number;
  filter: string;
}

export type MediaMentionSegment = { kind: 'text'; text: string } | { kind: 'mention'; text: string; label: string };

export function getMediaMentionType(attachment: CoworkDraftAttachment): MediaMentionType | undefined {
  const { name, isImage, isDirectory } = attachment;
  // Comes before the extension checks, because a folder may be called "holiday.mp4" and is still
  // no video.
  if (isDirectory) return undefined;
  const extension = getFileExtension(name);
  // The flag is enough by itself, so a picture without an extension in its name gets a label too.
  if (isImage || isImageExtension(extension)) return MediaMentionType.Image;
  if (isVideoExtension(extension)) return MediaMentionType.Video;
  return isAudioExtension(extension) ? MediaMentionType.Audio : undefined;
}

export function computeMediaLabels(attachments: readonly CoworkDraftAttachment[]): MediaMentionLabel[] {
  // Each kind counts for itself, in list order: a.png, b.pdf, c.mp4, d.png give 图片1, 视频1 and 图片2.
  // Removing a.png turns d.png into 图片1, so a mention written earlier can then mean another file.
  const counts: Record<MediaMentionType, number> = { image: 0, video: 0, audio: 0 };
  return attachments.flatMap(attachment => {
    const mediaType = getMediaMentionType(attachment);
    if (!mediaType) return [];
    counts[mediaType] += 1;
    const index = counts[mediaType];
    return { attachment, label: `${MediaMentionLabelPrefix[mediaType]}${index}`, mediaType, index };
  });
}

/** The mention that is being typed at the cursor. */
export function resolveMediaMentionTrigger(text: string, cursor: number): MediaMentionTrigger | null {
  const cursorPos = Math.min(Math.max(0, cursor), text.length);
  const typed = text.slice(0, cursorPos);
  const atIndex = typed.lastIndexOf('@');
  const filter = typed.slice(atIndex + 1);
  return atIndex < 0 || /\s/.test(filter) ? null : { atIndex, cursorPos, filter };
}

/** What the prompt names, each medium once, in the order of first mention. */
export function extractMediaReferencesFromPrompt(
  prompt: string,
  labels: readonly MediaMentionLabel[],
): CoworkMediaReference[] {
  // A set keeps the order of insertion and drops repeats, which gives each medium once, at its
  // first mention.
  const mentioned = new Set([...prompt.matchAll(MENTION)].map(([, label]) => label));
  return [...mentioned].flatMap(name => {
    const named = labels.find(({ label }) => label === name);
    return named ? toReference(named) : [];
  });
}

function toReference({ attachment, label, mediaType, index }: MediaMentionLabel): CoworkMediaReference {
  const { path, name, dataUrl } = attachment;
  return {
    token: `@${label}`,
    mediaType,
    index,
    role: MEDIA_ROLE_BY_TYPE[mediaType],
    fileId: path,
    fileName: name,
    mimeType: getMediaMentionMimeType(attachment, mediaType),
    ...(!isInlineAttachment(attachment) && { localPath: path }),
    ...(dataUrl && { dataUrl }),
  };
}

/** Splits a text into mentions and plain pieces; joined, they are the text again. */
export function buildMediaMentionSegments(text: string, labels: readonly MediaMentionLabel[]): MediaMentionSegment[] {
  const known = new Set(labels.map(({ label }) => label));
  const segments: MediaMentionSegment[] = [];
  let end = 0;
  for (const { 0: token, 1: label = '', index } of text.matchAll(MENTION)) {
    // Leaves end where it is, so the unknown mention becomes part of the next plain piece and no
    // character is lost.
    if (!known.has(label)) continue;
    if (index > end) segments.push({ kind: 'text', text: text.slice(end, index) });
    segments.push({ kind: 'mention', text: token, label });
    end = index + token.length;
  }
  // An empty text still gives one empty piece, so the result always has at least one segment.
  if (end < text.length || segments.length === 0) segments.push({ kind: 'text', text: text.slice(end) });
  return segments;
}

/** Held in memory only: there is no file behind it. */
export const isInlineAttachment = ({ path }: CoworkDraftAttachment): boolean => path.startsWith('inline:');

const MIME_SUBTYPES: Record<string, string> = {
  jpg: 'jpeg',
  svg: 'svg+xml',
  mov: 'quicktime',
  mkv: 'x-matroska',
  mp3: 'mpeg',
  m4a: 'mp4',
};

function getMediaMentionMimeType({ name, dataUrl }: CoworkDraftAttachment, mediaType: MediaMentionType): string {
  // The type named in the data wins over the file name. Without data, the kind and the extension
  // make the type: a jpg picture is image/jpeg, an m4a sound is audio/mp4, and an extension
  // missing from the table is used as it is.
  const declared = /^data:([^;,]+)/.exec(dataUrl ?? '')?.[1];
  if (declared) return declared;
  const extension = getFileExtension(name) || 'png';
  return `${mediaType}/${MIME_SUBTYPES[extension] ?? extension}`;
}
