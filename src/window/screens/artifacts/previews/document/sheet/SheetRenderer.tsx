/*
 * Loads the file, has useWorkbook read it under its name and shows the chosen sheet between the
 * tabs and a line with the row count. The chosen index is passed to useWorkbook as well, and the
 * zoom is held here, so it outlasts a change of sheets while the grid is built anew for each.
 */
import { i18nService, t } from '@window/services/i18n';
import { useState } from 'react';
import { PreviewFrame } from '../../frame/PreviewFrame';
import type { Loaded } from '../../frame/useLoaded';
import { useOfficePreviewZoom, useRegisterOfficePreviewZoomControls } from '../../frame/useOfficePreviewZoom';
import type { PreviewProps } from '../../types';
import { useFileContent } from '../file/useFileContent';
import { SheetGrid } from './SheetGrid';
import { SheetTabs } from './SheetTabs';
import { useWorkbook } from './useWorkbook';

/** A workbook, or a text of values, as tables. */
export default function SheetRenderer({ artifact }: PreviewProps) {
  const fileName = getSheetFileName(artifact.fileName, artifact.filePath);
  const file = useFileContent(artifact);
  const [chosen, setChosen] = useState(0);
  const { names, sheets, error } = useWorkbook(file.data, fileName, chosen);
  // A choice past the end falls back to the first sheet: with two names, 2 becomes 0. While there
  // are no names yet, the limit is 1, so only 0 holds.
  const active = chosen < Math.max(1, names.length) ? chosen : 0;
  // Can be undefined while the names are known already, which is why the grid and the line below
  // it check for it.
  const sheet = sheets[active];
  const zoom = useOfficePreviewZoom();
  useRegisterOfficePreviewZoomControls(zoom, names.length > 0);

  // The names stand in for the data, which stays null until there is at least one. A failure to
  // load the file is shown before one from the workbook.
  const shown: Loaded<string[]> = {
    data: names.length > 0 ? names : null,
    loading: file.loading,
    error: file.error ?? (error ? `${t('artifactDocumentError')}: ${t(error)}` : null),
  };
  return (
    <PreviewFrame artifact={artifact} file={shown}>
      {() => (
        <div className="flex h-full flex-col">
          <SheetTabs names={names} active={active} onChoose={setChosen} />
          <div className="min-h-0 flex-1">{sheet && <SheetGrid key={active} sheet={sheet} zoom={zoom} />}</div>
          <div className="border-t px-4 py-1.5 text-small text-text-muted">
            {sheet &&
              `${sheet.rowCount.toLocaleString(i18nService.getLanguage())} ${t(sheet.rowCount === 1 ? 'artifactRow' : 'artifactRowCount')}`}
            {sheet?.isCut && ` · ${t('artifactSheetCut')}`}
          </div>
        </div>
      )}
    </PreviewFrame>
  );
}

/** The name says how a file is to be read, so nothing may follow it. */
export const getSheetFileName = (fileName?: string, filePath?: string): string =>
  (fileName || filePath || 'spreadsheet.xlsx').split(/[?#]/)[0]!.split(/[\\/]/).at(-1)!;
