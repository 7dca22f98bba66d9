import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { openLocalPathWithToast } from '@window/services/localFileActions';
import { Button, FileTypeIcon } from '@window/widgets';
import { getExtension } from './filePaths';

interface FileInfoFallbackProps {
  artifact: Artifact;
  /** Why the file itself is not shown, in words. */
  reason?: string;
}

/** Stands in for a file that cannot be shown here, and leads to a program that can. */
export function FileInfoFallback({ artifact: { fileName, filePath, title }, reason }: FileInfoFallbackProps) {
  const extension = getExtension(fileName || filePath || '');
  return (
    <div className="flex h-full flex-col items-center justify-center gap-1 overflow-auto p-6 text-center">
      <FileTypeIcon fileName={fileName || filePath || ''} className="mb-1 size-11" />
      <div className="max-w-full font-medium [overflow-wrap:anywhere]">{fileName || title}</div>
      <div className="text-small text-text-muted">{extension.slice(1).toUpperCase()}</div>
      {reason && <p className="mt-2 max-w-md text-small [overflow-wrap:anywhere] text-text-secondary">{reason}</p>}
      {filePath && (
        <Button className="mt-3" onClick={() => void openLocalPathWithToast(filePath)}>
          {t('artifactOpenWithApp')}
        </Button>
      )}
    </div>
  );
}
