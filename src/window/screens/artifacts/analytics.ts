/*
 * Turns user actions on artifacts into analytics events. An action passes through
 * reportArtifactPreviewAction, which adds a summary of the artifact made from its type, flags,
 * lengths and extension. The helpers for extensions and addresses also work alone, and they return
 * undefined where there is nothing to classify.
 */
import { getLengthBucket, reportAnalytics } from '@window/services/analytics';
import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { log } from '@window/services/log';

interface ArtifactPreviewAction {
  actionType: string;
  /** Where the user did it. */
  source: 'artifact_panel' | 'conversation_artifact_card';
  /**
   * Left out for actions that concern no artifact; the event then has none of the artifact fields.
   */
  artifact?: Artifact;
  /**
   * Spread last into the event, so a key here wins over a field of the same name.
   */
  params?: Record<string, string | number | boolean | undefined>;
}

/** What the user did with a result. */
export function reportArtifactPreviewAction({ actionType, source, artifact, params }: ArtifactPreviewAction): void {
  log('debug', 'ArtifactAnalytics', `Reporting artifact preview action: ${actionType}.`);
  reportAnalytics({
    action: 'vudizizad_artifact_preview_action',
    actionType,
    source,
    ...getArtifactAnalyticsParams(artifact),
    ...params,
  });
}

/** Kinds and rough sizes, never names or contents. */
export function getArtifactAnalyticsParams(artifact?: Artifact) {
  if (!artifact) return {};
  const { type, source, fileName, title, filePath, url, remoteUrl, content } = artifact;
  const { length } = fileName || title || '';
  return {
    artifactType: type,
    artifactSource: source,
    artifactTitleLength: length,
    artifactTitleLengthBucket: getLengthBucket(length),
    fileExtension: getFileExtension(artifact),
    hasFilePath: !!filePath,
    hasUrl: !!(url || remoteUrl),
    hasContent: !!content,
    contentLengthBucket: getLengthBucket(content.length),
    isWebsite: type === ArtifactTypeValue.Html || type === ArtifactTypeValue.LocalService,
  };
}

/**
 * The last path segment counts, without query or hash: C:\out\Report.PDF?x=1 gives pdf, and a name
 * without a dot gives undefined.
 */
export function getFileExtension({ fileName, filePath, title }: Artifact): string | undefined {
  const name = (fileName || filePath || title).split(/[\\/]/).at(-1)!.split(/[?#]/)[0]!;
  return /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase();
}

/** What kind of address the embedded browser shows, without saying which. */
export function getBrowserUrlType(address = ''): string | undefined {
  const url = address.trim().toLowerCase();
  if (!url) return undefined;
  if (url === 'about:blank') return 'blank';
  if (url.startsWith('file:')) return 'local_file';
  if (/localhost|127\.0\.0\.1|\[::1\]/.test(url)) return 'localhost';
  return /^https?:\/\//.test(url) ? 'external_url' : 'other';
}
