/*
 * Picks the view for a document by the ending of its file name, or of its path where the name is
 * empty. An ending that is not in the table gets the general file information.
 */
import { type ComponentType, lazy } from 'react';
import { FileInfoFallback } from '../frame/FileInfoFallback';
import { getExtension } from '../frame/filePaths';
import type { PreviewProps } from '../types';

/**
 * Shared by four endings, so that they are one component type to React.
 */
const SheetRenderer = lazy(() => import('./sheet/SheetRenderer'));

const VIEWS: Record<string, ComponentType<PreviewProps>> = {
  '.docx': lazy(() => import('./docx/DocxSubRenderer')),
  '.pdf': lazy(() => import('./pdf/PdfSubRenderer')),
  '.pptx': lazy(() => import('./pptx/PptxSubRenderer')),
  '.xlsx': SheetRenderer,
  '.xls': SheetRenderer,
  '.csv': SheetRenderer,
  '.tsv': SheetRenderer,
};

export default function DocumentRenderer({ artifact }: PreviewProps) {
  const View = VIEWS[getExtension(artifact.fileName || artifact.filePath || '')];
  return View ? <View artifact={artifact} /> : <FileInfoFallback artifact={artifact} />;
}
