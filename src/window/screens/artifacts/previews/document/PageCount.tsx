import { t } from '@window/services/i18n';

/** The line above the pages of a document. Their number may still be unknown. */
export const PageCount = ({ count }: { count: number | null }) => (
  <div className="shrink-0 border-b px-4 py-1.5 text-small text-text-muted">
    {count ?? '…'} {t(count === 1 ? 'artifactPdfPage' : 'artifactPdfPageCount')}
  </div>
);
