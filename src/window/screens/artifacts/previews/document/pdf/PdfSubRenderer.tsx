import { t } from '@window/services/i18n';
import { lazy, useState } from 'react';
import { normalizeLocalFilePath } from '../../frame/filePaths';
import { PreviewFrame } from '../../frame/PreviewFrame';
import { PreviewWait } from '../../frame/PreviewWait';
import { useFileVersion } from '../../frame/useFileVersion';
import { usePreviewSession } from '../../html/usePreviewSession';
import type { PreviewProps } from '../../types';

const PdfCanvasSubRenderer = lazy(() => import('./PdfCanvasSubRenderer'));

/** The browser's own viewer where the file can be served to it, else pages that are drawn here. */
export default function PdfSubRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion, filePath } = artifact;
  const version = `${contentVersion} ${filePath}`;
  // Each new version of the file tries the viewer again.
  const [failedVersion, setFailedVersion] = useState<string>();
  const isNative = filePath && (!content || contentVersion) && failedVersion !== version;
  if (!isNative) return <PdfCanvasSubRenderer artifact={artifact} />;
  return <NativePdfSubRenderer artifact={artifact} onFallback={() => setFailedVersion(version)} />;
}

/** Without its toolbar and panes. */
const PLAIN_VIEWER = '#toolbar=0&navpanes=0';

function NativePdfSubRenderer({ artifact, onFallback }: PreviewProps & { onFallback(): void }) {
  const { filePath = '', fileName, title } = artifact;
  const file = useFileVersion(artifact);
  const { url } = usePreviewSession(normalizeLocalFilePath(filePath), onFallback);
  if (!url) return <PreviewWait />;
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {version => (
        // The viewer does not bear a sandbox. The page behind it is a file, and has no scripts.
        <iframe
          key={version}
          src={`${url}&_t=${version}${PLAIN_VIEWER}`}
          title={title || fileName || t('artifactDocumentPreviewTitle')}
          className="size-full border-0"
          onError={onFallback}
        />
      )}
    </PreviewFrame>
  );
}
