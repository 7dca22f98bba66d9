/** What a file is to the window: how it is shown, and whether its text can be read. */
export const ArtifactTypeValue = {
  Html: 'html',
  Svg: 'svg',
  Image: 'image',
  Video: 'video',
  Mermaid: 'mermaid',
  Markdown: 'markdown',
  Text: 'text',
  Document: 'document',
  Code: 'code',
  LocalService: 'local-service',
} as const;
export type ArtifactTypeValue = (typeof ArtifactTypeValue)[keyof typeof ArtifactTypeValue];

// Files that cannot be read as text have to be images, videos or documents.
const EXTENSIONS: Partial<Record<ArtifactTypeValue, string>> = {
  html: 'html htm',
  svg: 'svg',
  image: 'png jpg jpeg gif webp bmp ico avif heic heif tif tiff',
  video: 'mp4 mov webm mkv avi m4v',
  mermaid: 'mmd mermaid',
  markdown: 'md markdown',
  text: 'txt log',
  document: 'docx doc xlsx xls csv tsv pdf pptx ppt odt ods odp rtf epub',
  code:
    'js mjs cjs jsx ts mts cts tsx css scss less vue svelte json jsonl yaml yml toml ini xml sql sh bash zsh ps1 bat ' +
    'py ipynb rb php java kt kts scala swift go rs c h cc cpp hpp cs m lua pl r dart ex exs clj hs diff patch',
};

const AUDIO_EXTENSIONS = new Set('mp3 wav m4a aac ogg oga flac opus amr'.split(' '));

const TYPE_BY_EXTENSION = new Map(
  Object.entries(EXTENSIONS).flatMap(([type, extensions]) =>
    extensions.split(' ').map(extension => [extension, type as ArtifactTypeValue] as const),
  ),
);

/** Without the dot, in lower case; empty for a name that has none. */
export const getFileExtension = (path: string): string => /[^/\\]\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';

export const getFileName = (path: string): string => path.split(/[\\/]/).at(-1) ?? '';

export const KNOWN_EXTENSIONS: readonly string[] = [...TYPE_BY_EXTENSION.keys()];

export const getArtifactTypeFromExtension = (extension: string): ArtifactTypeValue | undefined =>
  TYPE_BY_EXTENSION.get(extension);

/** Pictures of every kind, drawn ones included. */
export const isImageExtension = (extension: string): boolean =>
  TYPE_BY_EXTENSION.get(extension) === ArtifactTypeValue.Image || extension === 'svg';

export const isVideoExtension = (extension: string): boolean =>
  TYPE_BY_EXTENSION.get(extension) === ArtifactTypeValue.Video;

export const isAudioExtension = (extension: string): boolean => AUDIO_EXTENSIONS.has(extension);

export const isBinaryDocumentExtension = (extension: string): boolean =>
  TYPE_BY_EXTENSION.get(extension) === ArtifactTypeValue.Document && extension !== 'csv' && extension !== 'tsv';
