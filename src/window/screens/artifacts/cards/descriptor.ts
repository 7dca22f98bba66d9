/*
 * Derives from an artifact what its card shows: kind, title, subtitle, icon name, and how it may
 * be opened. The file name is settled first, then the extension read from it, then the kind, on
 * which the remaining texts depend. Websites are treated apart, with the page's title preferred to
 * the file name and no extension in the subtitle.
 */
import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { normalizeLocalFilePath } from '../previews/frame/filePaths';

export const PreviewCardDisplayKind = {
  Website: 'website',
  Document: 'document',
  Spreadsheet: 'spreadsheet',
  Presentation: 'presentation',
  Image: 'image',
  Video: 'video',
  Diagram: 'diagram',
  Code: 'code',
  Text: 'text',
  File: 'file',
} as const;
/**
 * The union of the values above, under the same name, so a kind added there becomes part of the
 * type by itself.
 */
export type PreviewCardDisplayKind = (typeof PreviewCardDisplayKind)[keyof typeof PreviewCardDisplayKind];

export const PreviewCardOpenAction = { Browser: 'browser', Preview: 'preview' } as const;
export type PreviewCardOpenAction = (typeof PreviewCardOpenAction)[keyof typeof PreviewCardOpenAction];

/** What a card says about a result. */
export interface PreviewCardDescriptor {
  displayKind: PreviewCardDisplayKind;
  title: string;
  subtitle: string;
  /** Takes the subtitle's place under the pointer. */
  hoverSubtitle: string;
  /** The icon follows from its extension. */
  iconFileName: string;
  /**
   * True with a file path, or for a local service that has an address.
   */
  supportsOpenMenu: boolean;
  defaultOpenAction: PreviewCardOpenAction;
}

const { Website, Document, Spreadsheet, Presentation, Image, Video, Diagram, Code, Text, File } =
  PreviewCardDisplayKind;

/**
 * Types listed here have a fixed kind whatever their file is called. The document type is missing
 * on purpose of the lookup below, which lets the extension refine it.
 */
const KIND_BY_TYPE: Partial<Record<ArtifactTypeValue, PreviewCardDisplayKind>> = {
  [ArtifactTypeValue.Html]: Website,
  [ArtifactTypeValue.LocalService]: Website,
  [ArtifactTypeValue.Image]: Image,
  [ArtifactTypeValue.Svg]: Image,
  [ArtifactTypeValue.Video]: Video,
  [ArtifactTypeValue.Mermaid]: Diagram,
  [ArtifactTypeValue.Code]: Code,
  [ArtifactTypeValue.Text]: Text,
  [ArtifactTypeValue.Markdown]: Document,
};

/**
 * Extensions are in lower case and without the dot, the form in which getPreviewCardDescriptor
 * passes them.
 */
const KIND_BY_EXTENSION: [PreviewCardDisplayKind, string[]][] = [
  [Spreadsheet, ['xlsx', 'xls', 'csv', 'tsv', 'ods']],
  [Presentation, ['pptx', 'ppt', 'odp']],
  [Document, ['docx', 'doc', 'odt', 'rtf', 'pdf', 'epub']],
];

export function getDisplayKind({ type }: Artifact, extension: string): PreviewCardDisplayKind {
  const byExtension = KIND_BY_EXTENSION.find(([, extensions]) => extensions.includes(extension))?.[0];
  // The type comes first, then the extension, then a fallback. A document named plan.xlsx becomes
  // a spreadsheet, one with an unlisted extension stays a document, and other unlisted types end
  // as a plain file.
  return KIND_BY_TYPE[type] ?? byExtension ?? (type === ArtifactTypeValue.Document ? Document : File);
}

/**
 * The record is complete by type, so a new kind does not compile until it has a text.
 */
const KIND_KEYS: Record<PreviewCardDisplayKind, TextKey> = {
  [Website]: 'artifactFileKindWebsite',
  [Document]: 'artifactFileKindDocument',
  [Spreadsheet]: 'artifactFileKindSpreadsheet',
  [Presentation]: 'artifactFileKindPresentation',
  [Image]: 'artifactFileKindImage',
  [Video]: 'artifactFileKindVideo',
  [Diagram]: 'artifactFileKindDiagram',
  [Code]: 'artifactFileKindCode',
  [Text]: 'artifactFileKindText',
  [File]: 'artifactFileKindFile',
};

export const getKindKey = (displayKind: PreviewCardDisplayKind): TextKey => KIND_KEYS[displayKind];

export function getPreviewCardDescriptor(artifact: Artifact): PreviewCardDescriptor {
  const { type, url, content, filePath } = artifact;
  // An empty name falls through to the next source as well as a missing one. A local service
  // without file name or path thus ends with its title, such as localhost:3000.
  const fileName = artifact.fileName || getBaseName(filePath) || artifact.title;
  // Takes what follows the last dot: C# plan.XLSX gives xlsx and a.tar.gz gives gz. Without a dot,
  // or with nothing after it, the result is empty and the subtitle shows the kind alone.
  const extension = /\.([^.]+)$/.exec(fileName)?.[1]?.toLowerCase() ?? '';
  const displayKind = getDisplayKind(artifact, extension);
  const isWebsite = displayKind === Website;
  const kind = t(getKindKey(displayKind));
  return {
    displayKind,
    title: isWebsite ? websiteTitle(artifact, fileName) : fileName,
    subtitle: isWebsite || !extension ? kind : `${kind} · ${extension.toUpperCase()}`,
    hoverSubtitle: t(isWebsite ? 'artifactPreviewCardOpenInCrubelBrowser' : 'artifactPreviewCardOpenPreview'),
    iconFileName: fileName,
    supportsOpenMenu: !!filePath || (type === ArtifactTypeValue.LocalService && !!(url || content)),
    defaultOpenAction: isWebsite ? PreviewCardOpenAction.Browser : PreviewCardOpenAction.Preview,
  };
}

/** The page's own name, where the link to it had one. */
function websiteTitle({ title }: Artifact, fileName: string): string {
  // Our site is kept as the title of index.html, whereas site\index.html is only a path and gives
  // way to the file name. A blank title does so too.
  return title.trim() && !isHtmlFileTitle(title, fileName) ? title.trim() : fileName;
}

/** True for a title that names a file rather than a page. */
export function isHtmlFileTitle(title: string, fileName: string): boolean {
  // Lower case makes the comparison ignore capitals and lets the pattern below match Index.HTML
  // without a flag.
  const name = title.trim().toLowerCase();
  return name === fileName.trim().toLowerCase() || /\.html?$|[\\/]/.test(name);
}

/** The last name of a path or an address. */
export const getBaseName = (value = ''): string =>
  normalizeLocalFilePath(value.trim().split(/[?#]/)[0]!).split(/[\\/]/).at(-1)!;
