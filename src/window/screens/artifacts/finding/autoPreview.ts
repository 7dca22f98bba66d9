/*
 * Decides which artifact opens by itself, and where. The type of an artifact gives its category,
 * and the category's place in RANKING gives its priority. Of the artifacts left after duplicates
 * are removed, the one with the lowest number is chosen. The target follows from the same
 * category, and a type without one gives undefined at each step. Nothing is opened or stored here;
 * that is left to the caller.
 */
import {
  type Artifact,
  ArtifactTypeValue,
  type DisplayOptions,
  dedupeArtifactsForDisplay,
} from '@window/services/artifacts';

export const ArtifactAutoPreviewCategory = {
  LocalService: 'local-service',
  Html: 'html',
  Document: 'document',
  Video: 'video',
  Image: 'image',
} as const;
/**
 * Shares its name with the object above, so one import serves as both value and type.
 */
export type ArtifactAutoPreviewCategory =
  (typeof ArtifactAutoPreviewCategory)[keyof typeof ArtifactAutoPreviewCategory];

export const ArtifactAutoPreviewOpenTarget = {
  LocalServiceBrowser: 'local-service-browser',
  HtmlBrowser: 'html-browser',
  PreviewTab: 'preview-tab',
} as const;
export type ArtifactAutoPreviewOpenTarget =
  (typeof ArtifactAutoPreviewOpenTarget)[keyof typeof ArtifactAutoPreviewOpenTarget];

const { LocalService, Html, Document, Video, Image } = ArtifactAutoPreviewCategory;

/** The other kinds are by-products, which open only when the user wants them. */
const CATEGORIES: Partial<Record<ArtifactTypeValue, ArtifactAutoPreviewCategory>> = {
  [ArtifactTypeValue.LocalService]: LocalService,
  [ArtifactTypeValue.Html]: Html,
  [ArtifactTypeValue.Document]: Document,
  [ArtifactTypeValue.Markdown]: Document,
  [ArtifactTypeValue.Video]: Video,
  [ArtifactTypeValue.Image]: Image,
  [ArtifactTypeValue.Svg]: Image,
};

/** The best first. */
const RANKING = [LocalService, Html, Document, Video, Image];

export const getAutoPreviewCategory = ({ type }: Artifact) => CATEGORIES[type];

/** Lower is better; nothing for what never opens by itself. */
function getAutoPreviewPriority(artifact: Artifact): number | undefined {
  const category = getAutoPreviewCategory(artifact);
  // A local service gets 0, which is falsy. Callers must compare with undefined, or the best kind
  // would be dropped.
  return category && RANKING.indexOf(category);
}

export function getAutoPreviewOpenTarget(artifact: Artifact): ArtifactAutoPreviewOpenTarget | undefined {
  const category = getAutoPreviewCategory(artifact);
  if (category === LocalService) return ArtifactAutoPreviewOpenTarget.LocalServiceBrowser;
  // A page without a file falls through to the preview tab below.
  if (category === Html && artifact.filePath) return ArtifactAutoPreviewOpenTarget.HtmlBrowser;
  return category && ArtifactAutoPreviewOpenTarget.PreviewTab;
}

/** The one result of a turn that opens by itself. */
export function selectAutoPreviewArtifact(
  artifacts: readonly Artifact[],
  options?: DisplayOptions,
): Artifact | undefined {
  // An empty list, or one of by-products only, leaves best undefined. The sort is stable, so of
  // two images (both 4) the earlier one in the list wins.
  const [best] = dedupeArtifactsForDisplay(artifacts, options)
    .flatMap(artifact => {
      const priority = getAutoPreviewPriority(artifact);
      return priority === undefined ? [] : [{ artifact, priority }];
    })
    .sort((a, b) => a.priority - b.priority);
  return best?.artifact;
}
