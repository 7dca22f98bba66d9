/*
 * Puts an artifact on the clipboard and tells the user and the analytics how it went. copyArtifact
 * picks one of two paths by the artifact's type, and both signal trouble by throwing, so reports
 * and toasts stay in one place. An artifact with a file is copied from that file, otherwise from
 * its content.
 */
import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { isInBrowser } from '@window/services/capabilities';
import { copyTextToClipboard } from '@window/services/copyText';
import { t } from '@window/services/i18n';
import { toLoadableSrc } from '@window/services/loadableSrc';
import { pathToLocalFileSrc } from '@window/services/localFileSrc';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { getFileExtension, reportArtifactPreviewAction } from '../analytics';
import { readWholeText } from './readWholeText';

/** Pictures that other programs take from the clipboard. */
const COPYABLE_IMAGE_EXTENSIONS = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp']);

/**
 * Image gets another name here because dataUrlToPngBlob needs the browser's own Image constructor.
 */
const { Document, Video, LocalService, Image: Picture } = ArtifactTypeValue;

/**
 * A picture counts by its extension: chart.PNG gives png and passes, while one without an
 * extension is looked up as an empty string and does not.
 */
export function isCopyableArtifact(artifact: Artifact): boolean {
  const { type } = artifact;
  if (type === Picture) return COPYABLE_IMAGE_EXTENSIONS.has(getFileExtension(artifact) ?? '');
  return type !== Document && type !== Video && type !== LocalService;
}

/** Copies a picture as a picture, everything else as text, and says whether it has worked. */
export async function copyArtifact(artifact: Artifact): Promise<void> {
  const report = (result: 'success' | 'failed') =>
    reportArtifactPreviewAction({ actionType: 'copy_content', source: 'artifact_panel', artifact, params: { result } });
  try {
    await (artifact.type === Picture ? copyPicture(artifact) : copyText(artifact));
    report('success');
    showToast(t('messageCopied'));
  } catch (error) {
    console.error('[ArtifactPanel] failed to copy an artifact:', error);
    report('failed');
    showErrorToast(error instanceof CopyFailure ? error.message : t('copyFailed'));
  }
}

/** Its message is one for the user. */
class CopyFailure extends Error {}

async function copyPicture({ filePath, content }: Artifact): Promise<void> {
  // Without a file the content itself serves as the picture's address. On the desktop the bridge
  // gets the path, and no canvas is needed.
  if (!filePath || isInBrowser()) {
    const src = filePath ? await toLoadableSrc(pathToLocalFileSrc(filePath)) : content;
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': await dataUrlToPngBlob(src) })]);
    return;
  }
  const answer = await window.desktopBridge.clipboard.writeImageFromFile(filePath);
  if (!answer.success) throw new CopyFailure(answer.error || t('copyFailed'));
}

async function copyText({ filePath, content }: Artifact): Promise<void> {
  if (!filePath) {
    if (!(await copyTextToClipboard(content))) throw new Error('Failed to copy artifact content');
    return;
  }
  // Wrapped so that the reason for the failed read reaches the user; a plain Error would show only
  // the general text.
  const text = await readWholeText(filePath).catch(error => {
    throw new CopyFailure(error.message || t('copyFailed'));
  });
  if (!(await copyTextToClipboard(text))) throw new Error('Failed to copy artifact file content');
}

/** Takes any address of a picture that the page may load. */
export async function dataUrlToPngBlob(address: string): Promise<Blob> {
  const image = new Image();
  // Must be set before src. A picture from another origin loaded without it taints the canvas, and
  // toBlob then throws.
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode().catch(() => {
    throw new Error('Failed to load image');
  });
  const canvas = Object.assign(document.createElement('canvas'), {
    width: image.naturalWidth,
    height: image.naturalHeight,
  });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Failed to get canvas context');
  context.drawImage(image, 0, 0);
  // toBlob answers through a callback and gives null when it cannot encode, for example for a
  // canvas with no width.
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'));
  if (!blob) throw new Error('Failed to convert image to blob');
  return blob;
}
