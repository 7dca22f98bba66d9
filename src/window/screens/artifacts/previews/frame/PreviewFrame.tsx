import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import type { ReactNode } from 'react';
import { FileInfoFallback } from './FileInfoFallback';
import { PreviewWait } from './PreviewWait';
import type { Loaded } from './useLoaded';

interface PreviewFrameProps<Value> {
  artifact: Artifact;
  file: Loaded<Value>;
  /** Said in one line above the content. */
  notice?: string;
  children(data: Value): ReactNode;
}

/**
 * What a preview shows before, instead of and above its content. A file that cannot be read any more keeps its last
 * picture, since it may only be on its way to a new one.
 */
export function PreviewFrame<Value>({ artifact, file, notice, children }: PreviewFrameProps<Value>) {
  const { data, error } = file;
  if (data === null) return error === null ? <PreviewWait /> : <FileInfoFallback artifact={artifact} reason={error} />;
  const line = error === null ? notice : t('artifactPreviewKept');
  return (
    <div className="flex h-full flex-col">
      {line && <PreviewNotice>{line}</PreviewNotice>}
      <div className="min-h-0 flex-1">{children(data)}</div>
    </div>
  );
}

/** A few words in the middle, where there is nothing else to see. */
export const PreviewMessage = ({ children }: { children: ReactNode }) => (
  <div className="grid h-full place-items-center p-6 text-center text-text-muted">{children}</div>
);

/** One line above the content. */
export const PreviewNotice = ({ children }: { children: ReactNode }) => (
  <div role="status" className="shrink-0 border-b bg-surface px-4 py-1.5 text-small text-text-secondary">
    {children}
  </div>
);
