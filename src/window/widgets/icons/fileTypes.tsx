/*
 * Maps a file name to an icon, colour and label by its extension. The table is filled once, when
 * the module loads, by the `register` calls; afterwards `getFileTypeInfo` only reads it, and
 * `FileTypeIcon` draws what it finds. The icons and the table must therefore stand above those
 * calls.
 */
import type { CSSProperties, ReactNode } from 'react';
import { type Glyph, outlineGlyph } from './outlineGlyph';

export interface FileTypeInfo {
  icon: Glyph;
  color: string;
  label: string;
}

/**
 * Call it while the module loads and not during a render, where a new component each time would
 * make React mount the icon anew.
 */
const outline = (drawing: ReactNode) => outlineGlyph(24, 1.5, drawing);

/** A sheet with a folded corner and something on it. */
const sheet = (content: ReactNode) =>
  outline(
    <>
      <path d="M14 3H7a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V8zM14 3v5h5" />
      {content}
    </>,
  );

const WordIcon = sheet(<path d="m8.5 12 1.6 5L12 13l1.9 4 1.6-5" />);
const ExcelIcon = sheet(<path d="m9.5 12 5 5.5M14.5 12l-5 5.5" />);
const PptIcon = sheet(<path d="M10 17.5V12h2.5a1.7 1.7 0 0 1 0 3.4H10" />);
const PdfIcon = sheet(<path d="M8.5 17.5c2.5-1 4-3.5 4-6 0 2.5 1.5 4 3.5 4.5-2.5 0-5 .5-7.5 1.5z" />);
const TextFileIcon = sheet(<path d="M8.5 12.5h7M8.5 15h7M8.5 17.5h4" />);
const ArchiveIcon = outline(<path d="M3.5 4.5h17v4h-17zM5 8.5v9a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2v-9M10 12.5h4" />);
const AudioFileIcon = outline(
  <>
    <path d="M9 17.5V5.5l10-2v12" />
    <circle cx="6.5" cy="17.5" r="2.5" />
    <circle cx="16.5" cy="15.5" r="2.5" />
  </>,
);
const ImageFileIcon = outline(
  <>
    <rect x="3.5" y="4.5" width="17" height="15" rx="2" />
    <circle cx="8.5" cy="9.5" r="1.5" />
    <path d="m4 17 4.5-4 3 2.5 4-4.5 4.5 5" />
  </>,
);
export const CodeFileIcon = outline(<path d="m7.5 7.5-4.5 4.5 4.5 4.5M16.5 7.5l4.5 4.5-4.5 4.5M13.5 5.5l-3 13" />);
export const VideoFileIcon = outline(
  <path d="M3.5 4.5h17v15h-17zM7.5 4.5v15M16.5 4.5v15M3.5 9.5h4M3.5 14.5h4M16.5 9.5h4M16.5 14.5h4" />,
);

const EXT_MAP = new Map<string, FileTypeInfo>();

function register(extensions: string, icon: Glyph, color: string, label: string): void {
  // 'doc docx' gives the keys '.doc' and '.docx'. A later call with the same extension would
  // replace the earlier entry, and a doubled space would add the key '.'.
  for (const extension of extensions.split(' ')) EXT_MAP.set(`.${extension}`, { icon, color, label });
}

register('doc docx', WordIcon, '#2B579A', 'Word');
register('xls xlsx csv', ExcelIcon, '#217346', 'Excel');
register('ppt pptx', PptIcon, '#D24726', 'PPT');
register('pdf', PdfIcon, '#FF0000', 'PDF');
register('zip rar 7z tar gz bz2', ArchiveIcon, '#F59E0B', 'Archive');
register('js ts tsx jsx py java go rs c cpp h css html xml sh bat rb php swift kt', CodeFileIcon, '#8B5CF6', 'Code');
register('txt md log json yaml yml toml ini cfg env gitignore', TextFileIcon, '#6B7280', 'Text');
register('srt', TextFileIcon, '#6B7280', 'SRT');
register('vtt', TextFileIcon, '#6B7280', 'VTT');
register('mp3 wav flac ogg aac m4a wma', AudioFileIcon, '#EC4899', 'Audio');
register('mp4 avi mov mkv wmv flv webm', VideoFileIcon, '#6366F1', 'Video');
register('png jpg jpeg gif webp bmp svg tiff tif ico avif', ImageFileIcon, '#3B82F6', 'Image');

const DEFAULT_FILE_TYPE_INFO: FileTypeInfo = { icon: TextFileIcon, color: '#9CA3AF', label: 'File' };

export function getFileTypeInfo(fileName: string): FileTypeInfo {
  const dot = fileName.lastIndexOf('.');
  // Takes the last dot: 'a.tar.gz' gives '.gz' and 'Photo.PNG' gives '.png', while '.gitignore' is
  // all extension and is found as text. Without a dot the key is empty and the default applies.
  const extension = dot < 0 ? '' : fileName.slice(dot).toLowerCase();
  return EXT_MAP.get(extension) ?? DEFAULT_FILE_TYPE_INFO;
}

export function FileTypeIcon({ fileName, className }: { fileName: string; className?: string }) {
  // The colour travels as a CSS variable, which the class can mix with white in dark mode.
  // `contents` gives the span no box, so only the icon takes part in the layout.
  const { icon: Icon, color } = getFileTypeInfo(fileName);
  return (
    <span
      style={{ '--kind': color } as CSSProperties}
      // The colours are those of the programs, and some of them are hardly seen on a dark ground.
      className="contents text-(--kind) dark:text-[color-mix(in_oklab,var(--kind)_60%,white)]"
    >
      <Icon className={className} />
    </span>
  );
}
